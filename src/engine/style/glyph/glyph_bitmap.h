// One letter as a small 1-bit image, and the ways to cut, turn, shrink and straighten it.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/style/glyph/bit_rows.h"
#include "host/base/flags.h"
#include "host/image/image.h"

namespace zelk::style {

enum class GlyphFlag { left_notch_closed = 5, right_notch_closed = 6 };

// Rows take whole bytes, and the bits behind the last column are clear.
struct GlyphBitmap {
  static constexpr int max_bytes = 1836;  // of a glyph as it is cut from the page

  int rows = 0;
  int width = 0;
  int top = 0;  // on the page, in its pixels
  int left = 0;
  int scale_shift = 0;     // how often the glyph was halved
  int ink_percentage = 0;  // these two are set by `glyph_ink_stats`
  int half_ink_row = 0;
  Flags<GlyphFlag> flags{};
  std::array<std::uint8_t, max_bytes> bits{};

  bool empty() const { return rows == 0 || width == 0; }
  int bytes_per_row() const { return bytes_for(width); }
  int size() const { return rows * bytes_per_row(); }
  BitRow row(int y) { return bits.data() + y * bytes_per_row(); }
  ConstBitRow row(int y) const { return bits.data() + y * bytes_per_row(); }
  bool contains(int y, int x) const { return y >= 0 && y < rows && x >= 0 && x < width; }
  bool ink(int y, int x) const { return ink_at(row(y), x); }
  int ink_in_row(int y) const { return bytes_popcount({row(y), row(y + 1)}); }
  int ink_count() const { return bytes_popcount({row(0), row(rows)}); }
};

// Inclusive.
struct GlyphRect {
  int top = 0;
  int left = 0;
  int bottom = 0;
  int right = 0;
};

// The rectangle must lie within the glyph.
GlyphBitmap glyph_crop(const GlyphBitmap& glyph, GlyphRect rect);
// Cropped to its ink; empty without any.
GlyphBitmap glyph_ink_box(const GlyphBitmap& glyph);
// The transposed bits must fit `max_bytes` too.
GlyphBitmap glyph_transpose(const GlyphBitmap& glyph);

// Keeps the top left pixel of every four and crops to the ink, at least once and until the glyph fits. The halved
// glyph is kept from reaching over the edge of the page.
GlyphBitmap glyph_halve_fit(const GlyphBitmap& glyph, int max_rows, int max_width, ImageSize page);
GlyphBitmap glyph_halve_to_64(const GlyphBitmap& glyph, ImageSize page);

struct UprightGlyph {
  GlyphBitmap glyph;
  int left_shift = 0;  // where its first column lies, counted from the old first column at the top
};
// Shears away a lean to the right of so many degrees, and halves the glyph until it comes out narrower than
// `max_width`. The result is empty for a glyph without ink, and for an angle outside -89..89, which is also reported.
UprightGlyph glyph_deslant(const GlyphBitmap& glyph, int angle, int max_width, ImageSize page);
GlyphBitmap glyph_deslant_64(const GlyphBitmap& glyph, int angle, ImageSize page);

// The same shear for rows of one byte to a pixel, which grow at the front. A bad angle leaves them as they are.
void byte_rows_deslant(std::span<std::vector<std::uint8_t>> rows, int angle);

// One more than the number of rows from the top that hold over half of the ink.
int glyph_half_ink_row(const GlyphBitmap& glyph);
// Sets the ink percentage and the half-ink row, and returns the latter.
int glyph_ink_stats(GlyphBitmap& glyph);

}  // namespace zelk::style
