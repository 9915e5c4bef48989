// Pairs the two edges of each stroke. Lines that find no partner lose `valid`.
#pragma once

#include "engine/layout/rules/cutter/crossing_line.h"

namespace zelk {

// `axis` is EAST for the horizontal strokes and SOUTH for the vertical ones, `dpi` the resolution along it. The lists
// must be in the order of their offsets.
void pair_stroke_edges(int axis, const POLY_STEP& outline, CrossingLines& lines, int min_length, double aspect_ratio,
                       int dpi);

// Rejects horizontal pairs that are really a row of small shapes, such as letters whose serifs have run together.
void reject_false_pairs(const POLY_STEP& outline, CROSSING_LINE_LIST& east_lines);

}  // namespace zelk
