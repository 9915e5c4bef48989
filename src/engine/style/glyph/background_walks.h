// Walks through the background of a glyph, which tell how far an opening leads into it. They start within the glyph
// and never leave it.
#pragma once

#include <vector>

#include "engine/style/glyph/glyph_bitmap.h"

namespace zelk::style {

struct GlyphPoint {
  int row = 0;
  int column = 0;

  bool operator==(const GlyphPoint&) const = default;
};

enum class Heading { up, right, down, left };
// Goes straight on and steps around ink, until the edge or a dead end. `path` gets the sideways place after each step.
GlyphPoint glyph_gap_walk(const GlyphBitmap& glyph, GlyphPoint start, Heading heading,
                          std::vector<int>* path = nullptr);

enum class Corner { top_right, bottom_right, top_left, bottom_left };
// Goes diagonally, and along the ink where that is in the way, until it is cornered.
GlyphPoint glyph_corner_walk(const GlyphBitmap& glyph, GlyphPoint start, Corner corner);

}  // namespace zelk::style
