// Divides an outline along straight cuts by drawing it and tracing each side anew.
#pragma once

#include <array>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// Where a cut meets the two sides of the outline's box that it runs between, in page coordinates.
struct StraightCut {
  int first = 0;
  int last = 0;
};

// The parts from top to bottom or from left to right, with all that was inside the outline. They have its parent,
// but are not in its list; the outline stays as it is.
std::array<POLY_BASE_LIST, 2> split_outline_by_line(const POLY_STEP& outline, bool horizontal, StraightCut cut);
std::array<POLY_BASE_LIST, 3> split_outline_by_two_lines(const POLY_STEP& outline, StraightCut upper,
                                                         StraightCut lower);

}  // namespace zelk
