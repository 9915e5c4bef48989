// A character image in the form that the shape classifier and the vertical-projection chopper work on.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/characters/sublines.h"
#include "host/base/flags.h"

namespace zelk {

class PIXELS;

// The sublines as rows of the segment; a glyph that stands on the baseline has baseline = height.
struct ReferenceLines {
  std::optional<int> ascender;
  std::optional<int> x_line;
  std::optional<int> baseline;
  std::optional<int> descender;
};

// What the producer of a message stream knows about a segment. The classifier callbacks set none of these.
enum class SegmentFlag {
  single_character = 16,  // never answered with the join code, and searched harder before it is rejected
  uneven_ink = 17,        // its features are smoothed towards their median
  cut_out = 19,           // a piece of something larger: no period or hyphen, and more likely a join
};

// The bitmap is framed by the margins; width and height are those of the window inside them.
struct segment_struct {
  static constexpr int word_bits = 32;

  int width = 0;
  int height = 0;
  int origin_x = 0;
  int origin_y = 0;
  int left_margin = 0;
  int top_margin = 0;
  int right_margin = 0;  // includes the bits that pad a row to whole words
  int bottom_margin = 0;
  ReferenceLines lines;
  Flags<SegmentFlag> flags;
  int words_per_row = 0;
  std::vector<std::uint32_t> bitmap;  // the highest bit of a word is its leftmost pixel; 1 is ink

  // A row of the window, from the bitmap's left edge.
  std::span<const std::uint32_t> row(int y) const {
    return std::span(bitmap).subspan(static_cast<std::size_t>(y + top_margin) * words_per_row, words_per_row);
  }

  // False outside the window.
  bool is_ink(int x, int y) const {
    if (x < 0 || x >= width || y < 0 || y >= height) return false;
    x += left_margin;
    return row(y)[x / word_bits] >> (word_bits - 1 - x % word_bits) & 1;
  }
};

segment_struct blank_segment(int width, int height);

// Copies a bilevel image in which 1 is ink. `lines` are rows of the image, and may be unknown.
segment_struct pixels_to_segment(const PIXELS& image, const Sublines& lines);

}  // namespace zelk
