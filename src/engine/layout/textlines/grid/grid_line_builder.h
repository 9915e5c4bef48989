// A second way to make text lines: sweeps over the clump grid, column by column, with the lines kept in its rows.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Answers the skew of the page. What fits no line goes to the region's noise clumps.
double build_text_lines(POLY_BASE_ILIST& regions, int resolution);

}  // namespace zelk
