// A glyph's contour, smoothed and reduced to a few edges that each head in one of eight directions.
#pragma once

#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

inline constexpr int glyph_units_per_pixel = 8;

// Clockwise from up. A heading within about ten degrees of an axis counts as that axis.
enum class Heading { up, up_right, right, down_right, down, down_left, left, up_left, none = 9 };

struct GlyphVertex {
  tagPOINT position;  // In glyph units.
  tagPOINT edge;      // To the next vertex.
  Heading heading = Heading::none;
  int turn = 0;  // Eighths of a turn from the previous edge, -3 to 4; negative where the ink is convex.

  F4COORD pixel() const { return F4COORD(position.x, position.y) / glyph_units_per_pixel; }
};

// Empty for a hole and for an outline too small to have four corners.
std::vector<GlyphVertex> glyph_polygon(const POLY_STEP& outline);

}  // namespace zelk
