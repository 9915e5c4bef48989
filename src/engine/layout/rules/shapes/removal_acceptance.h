// Judges whether the pieces that a cut made can have come from the outline.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/rules/line_modes.h"

namespace zelk {

// What the cutter makes of an outline.
struct CutPieces {
  POLY_BASE_LIST used_holes;  // the outline's holes that a line ran along
  POLY_BASE_LIST remains;     // the ink that is no line
  POLY_BASE_LIST strokes;     // the lines
};

// True when pieces leave the outline's box or lie on top of each other, when they hold more ink than it did, or when
// their contours are much too long or short.
bool line_removal_failed(const POLY_BASE& outline, const CutPieces& cut, LineModes modes);

}  // namespace zelk
