// Cropping, transposing, halving and shearing glyphs.

#include "engine/style/glyph/glyph_bitmap.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "engine/style/glyph/profile_fit.h"
#include "engine/style/support/arithmetic.h"
#include "engine/style/support/halts.h"

namespace zelk::style {
namespace {

// At 90 degrees the divisor of the shear would be zero. At 89 it is 256 times the tangent of 1
// degree, rounded to 4.
constexpr int max_shear_angle = 89;
constexpr int bad_glyph_shear_halt = 2201;
constexpr int bad_row_shear_halt = 2202;

// How far each row moves to the right.
class RowShear {
 public:
  // The shear is a fraction of two whole numbers, with the tangent in 256ths. Above 45 degrees it
  // divides by the tangent of the complement, which keeps both numbers at 256 or less: at 60
  // degrees the fraction is 256 / 148, so row 10 moves by about 17. A positive angle moves lower
  // rows to the right, and row 0 stays.
  explicit RowShear(int angle) {
    const int degrees = std::abs(angle);
    numerator_ = (angle < 0 ? -1 : 1) * (degrees <= 45 ? tangent(degrees) : 256);
    denominator_ = degrees <= 45 ? 256 : tangent(90 - degrees);
  }

  int operator()(int row) const { return round_div(row * numerator_, denominator_); }

 private:
  static int tangent(int degrees) {
    return static_cast<int>(std::lround(256 * std::tan(degrees * std::numbers::pi / 180)));
  }

  int numerator_;
  int denominator_;
};

// The columns from the first ink of a row to just behind its last.
struct InkSpan {
  int first = 0;
  int end = 0;

  bool empty() const { return first >= end; }
};

// A row without ink gives its width as the first column and 0 as the end, which reads as empty.
InkSpan ink_span(const GlyphBitmap& glyph, int y) {
  return {bits_find_black_fwd(glyph.row(y), 0, glyph.width),
          bits_find_black_back(glyph.row(y), glyph.width - 1, -1) + 1};
}

// The ink percentage and half-ink row are left at 0, as they described the old pixels.
GlyphBitmap blank_in_place_of(const GlyphBitmap& glyph, int rows, int width) {
  return {.rows = rows,
          .width = width,
          .top = glyph.top,
          .left = glyph.left,
          .scale_shift = glyph.scale_shift,
          .flags = glyph.flags};
}

GlyphBitmap halved_once(const GlyphBitmap& glyph, ImageSize page) {
  const int shift = glyph.scale_shift + 1;
  // The room up to the page edge is in page pixels, so it is scaled down before it limits the
  // size. With 21 rows, 18 page rows left and a shift of 1, the result has 9 rows instead of 11. A
  // place beyond the edge gives 0.
  const auto halved = [shift](int size, int room) { return std::clamp(room >> shift, 0, (size + 1) / 2); };
  GlyphBitmap half = blank_in_place_of(glyph, halved(glyph.rows, page.height - glyph.top),
                                       halved(glyph.width, page.width - glyph.left));
  half.scale_shift = shift;
  if (half.empty()) return {};
  // Without this limit a glyph cut at the page edge would carry pixels into the padding or into
  // the next row.
  const int kept = std::min(glyph.width, 2 * half.width);
  for (int y = 0; y < half.rows; ++y) bits_copy_halved(half.row(y), glyph.row(2 * y), 0, kept, bytes_for(kept), 1);
  // Ink that lay just in the skipped rows or columns is gone, so the box can shrink further or
  // come out empty.
  return glyph_ink_box(half);
}

}  // namespace

GlyphBitmap glyph_crop(const GlyphBitmap& glyph, GlyphRect rect) {
  GlyphBitmap crop = blank_in_place_of(glyph, rect.bottom - rect.top + 1, rect.right - rect.left + 1);
  // The place stays in page pixels: 3 columns cut from a twice halved glyph move `left` by 12.
  crop.top += rect.top << glyph.scale_shift;
  crop.left += rect.left << glyph.scale_shift;
  for (int y = 0; y < crop.rows; ++y)
    bits_copy_to_row(crop.row(y), glyph.row(rect.top + y), rect.left, crop.width, crop.bytes_per_row());
  return crop;
}

GlyphBitmap glyph_ink_box(const GlyphBitmap& glyph) {
  // Starts inside out, so the first row with ink sets each side, and a bottom still at -1 means
  // there was none.
  GlyphRect box{.top = glyph.rows, .left = glyph.width, .bottom = -1, .right = -1};
  for (int y = 0; y < glyph.rows; ++y) {
    const InkSpan ink = ink_span(glyph, y);
    if (!ink.empty()) box = {std::min(box.top, y), std::min(box.left, ink.first), y, std::max(box.right, ink.end - 1)};
  }
  return box.bottom < 0 ? GlyphBitmap{} : glyph_crop(glyph, box);
}

GlyphBitmap glyph_transpose(const GlyphBitmap& glyph) {
  GlyphBitmap turned = blank_in_place_of(glyph, glyph.width, glyph.rows);
  std::swap(turned.top, turned.left);
  for (int y = 0; y < glyph.rows; ++y) {
    const auto pixel = static_cast<std::uint8_t>(0x80 >> (y & 7));
    for (int x = 0; x < glyph.width; ++x) turned.row(x)[y >> 3] |= glyph.ink(y, x) ? pixel : 0;
  }
  return turned;
}

// The first halving is unconditional, even for a glyph that already fits.
GlyphBitmap glyph_halve_fit(const GlyphBitmap& glyph, int max_rows, int max_width, ImageSize page) {
  GlyphBitmap half = halved_once(glyph, page);
  while (half.rows > max_rows || half.width > max_width) half = halved_once(half, page);
  return half;
}

GlyphBitmap glyph_halve_to_64(const GlyphBitmap& glyph, ImageSize page) {
  return glyph_halve_fit(glyph, max_glyph_size, max_glyph_size, page);
}

UprightGlyph glyph_deslant(const GlyphBitmap& glyph, int angle, int max_width, ImageSize page) {
  if (std::abs(angle) > max_shear_angle) {
    fc_halt(bad_glyph_shear_halt, angle);
    return {};
  }
  if (glyph.ink_count() == 0) return {};

  const RowShear shear(angle);
  // The first pass measures the sheared ink, and the second draws it into a glyph of that width.
  InkSpan whole{max_width, 0};
  for (int y = 0; y < glyph.rows; ++y) {
    const InkSpan ink = ink_span(glyph, y);
    if (!ink.empty()) whole = {std::min(whole.first, ink.first + shear(y)), std::max(whole.end, ink.end + shear(y))};
  }
  GlyphBitmap upright = blank_in_place_of(glyph, glyph.rows, whole.end - whole.first);
  // Checked before drawing, since the bits have a fixed size. Halving both axes keeps the angle
  // valid, so the call repeats with it. The left shift returned then counts the halved glyph's
  // pixels.
  if (upright.width >= max_width || upright.size() > GlyphBitmap::max_bytes)
    return glyph_deslant(glyph_halve_to_64(glyph, page), angle, max_width, page);

  for (int y = 0; y < glyph.rows; ++y) {
    const InkSpan ink = ink_span(glyph, y);
    // For a row without ink the count is negative or zero, and nothing is drawn.
    bits_or(upright.row(y), ink.first + shear(y) - whole.first, glyph.row(y), ink.first, ink.end - ink.first);
  }
  return {upright, whole.first};
}

GlyphBitmap glyph_deslant_64(const GlyphBitmap& glyph, int angle, ImageSize page) {
  return glyph_deslant(glyph, angle, max_glyph_size, page).glyph;
}

void byte_rows_deslant(std::span<std::vector<std::uint8_t>> rows, int angle) {
  if (std::abs(angle) > max_shear_angle) return fc_halt(bad_row_shear_halt, angle);
  const RowShear shear(angle);
  const int count = static_cast<int>(rows.size());
  // The shift grows evenly with the row, so the last row has the extreme one. For 5 rows at -45
  // degrees it is -4: row 0 gets 4 zeros in front and row 4 none, which keeps the insert counts
  // from going negative.
  const int leftmost = std::min(0, shear(count - 1));
  for (int y = 0; y < count; ++y) rows[y].insert(rows[y].begin(), shear(y) - leftmost, 0);
}

int glyph_half_ink_row(const GlyphBitmap& glyph) {
  const int ink = glyph.ink_count();
  int summed_rows = 0;
  // With 2 ink pixels in each of 5 rows the sum must pass 5, which it does after 3 rows, so the
  // result is 4. A glyph without ink runs through its rows and gives their number plus one.
  for (int sum = 0; summed_rows < glyph.rows && sum <= (ink + 1) / 2;) sum += glyph.ink_in_row(summed_rows++);
  return summed_rows + 1;
}

int glyph_ink_stats(GlyphBitmap& glyph) {
  glyph.ink_percentage = percent_of(glyph.ink_count(), glyph.rows * glyph.width);
  return glyph.half_ink_row = glyph_half_ink_row(glyph);
}

}  // namespace zelk::style
