// How much of a clump lies in the lines that cross it, and whether its shape is that of a piece of a line.
#pragma once

#include "engine/layout/rules/page_lines/line_grid.h"

namespace zelk {

// Adds to `record.covered` the clump's ink in the rows, or for a vertical line the columns, between the line's edges.
void add_crossing_coverage(LINE_PART_RECORD& record, double near_edge, double far_edge, bool vertical);

// Tiny, elongated, or of strokes thinner than two pixels.
bool clump_is_line_like(const CLUMP& clump);

}  // namespace zelk
