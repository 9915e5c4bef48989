// Cuts a letter out of the page, shrinks it to a size that can be measured, and hands it to the handler that knows
// where this character shows its slant and its serifs.

#include "engine/style/shapes/letter_classifier.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>

#include "engine/style/glyph/profile_fit.h"
#include "engine/style/shapes/dispatch.h"
#include "engine/style/support/arithmetic.h"

namespace zelk::style {
namespace {

// A smaller letter has too few pixels to show a serif.
constexpr int min_judged_width = 5;
constexpr int min_judged_height = 8;

// Of a letter that is cut out at full size. Larger ones are halved, and so are those whose bits, as they are or
// transposed, do not fit a glyph.
constexpr int max_cut_size = 127;  // in pixels
constexpr int max_cut_row_bytes = 24;
constexpr int min_wide_row_bytes = 16;  // from here on, a letter may have no more rows than a glyph that is measured

bool fits_as_cut(int rows, int width) {
  const int row_bytes = bytes_for(width);
  return row_bytes <= max_cut_row_bytes && rows <= max_cut_size &&
         (row_bytes < min_wide_row_bytes || rows <= max_glyph_size) && rows * row_bytes <= GlyphBitmap::max_bytes &&
         bytes_for(rows) * width <= GlyphBitmap::max_bytes;
}

bool lies_on(const PageBits& page, const LetterCut& letter) {
  return letter.width > 0 && letter.height > 0 && letter.left >= 0 && letter.top >= 0 &&
         letter.left + letter.width <= page.width && letter.top + letter.height <= page.height;
}

ConstBitRow page_row(const PageBits& page, int y) { return page.bits + std::ptrdiff_t{y} * page.bytes_per_line; }

// A letter too large for a glyph is halved while it is copied. Empty when that leaves nothing.
GlyphBitmap copy_from_page(const LetterCut& letter, const PageBits& page) {
  GlyphBitmap glyph{.rows = letter.height, .width = letter.width, .top = letter.top, .left = letter.left};
  for (; !fits_as_cut(glyph.rows, glyph.width); ++glyph.scale_shift) {
    if (glyph.rows == 1 || glyph.width == 1) return {};
    glyph.rows = (glyph.rows + 1) / 2;
    glyph.width = (glyph.width + 1) / 2;
  }
  const int row_step = round_div(letter.height, glyph.rows);
  for (int y = 0; y < glyph.rows; ++y) {
    const ConstBitRow source = page_row(page, letter.top + y * row_step);
    if (glyph.scale_shift == 0) {
      bits_copy_to_row(glyph.row(y), source, letter.left, letter.width, glyph.bytes_per_row());
    } else {
      bits_copy_halved(glyph.row(y), source, letter.left, letter.width, bytes_for(letter.width), glyph.scale_shift);
    }
  }
  return glyph.scale_shift == 0 ? glyph : glyph_ink_box(glyph);
}

int slant_class_of(std::optional<int> slant) {
  constexpr int min_upright = -3;  // in degrees
  if (!slant || *slant < min_upright) return 0;
  return std::clamp(std::abs(*slant) / 2, 1, 15);
}

LetterShape judge_glyph(const GlyphBitmap& glyph, const LetterCut& letter, const PageBits& page) {
  const ShapeHandler handler = shape_handler_for(letter.code);
  if (!handler || letter.width < min_judged_width || letter.height < min_judged_height) return {};
  const Verdict verdict = handler(glyph_pair_setup(glyph, {page.width, page.height}));
  if (!verdict) return {};
  return {.slant_class = slant_class_of(verdict->slant),
          .serif = verdict->mark == MARK_SERIF,
          .sans_serif = verdict->mark == MARK_SANS,
          .cursive_form = verdict->mark == MARK_FORM,
          .measure = static_cast<std::uint16_t>(verdict->measure)};
}

}  // namespace

std::optional<GlyphBitmap> cut_letter_glyph(const LetterCut& letter, const PageBits& page) {
  if (!lies_on(page, letter)) return std::nullopt;
  GlyphBitmap glyph = copy_from_page(letter, page);
  if (glyph.width > max_cut_size) return std::nullopt;
  if (glyph.rows >= max_glyph_size || glyph.width >= max_glyph_size)
    glyph = glyph_halve_to_64(glyph, {page.width, page.height});
  if (glyph.empty()) return std::nullopt;
  return glyph;
}

LetterShape classify_letter_shape(const LetterCut& letter, const PageBits& page) {
  const auto glyph = cut_letter_glyph(letter, page);
  if (!glyph) return {};
  LetterShape shape = judge_glyph(*glyph, letter, page);
  if (!shape.serif && !shape.sans_serif) {
    shape.serif = letter.serif;
    shape.sans_serif = letter.sans_serif && !letter.serif;
  }
  return shape;
}

BitWindow box_to_bit_window(const PageBits& page, int x, int y, int width, int height) {
  return {x & 31, page.bytes_per_line / 4, width, height, page_row(page, y) + x / 32 * 4};
}

}  // namespace zelk::style
