// Cuts a chain code into its straight horizontal and vertical runs.
#pragma once

#include "engine/layout/rules/cutter/crossing_line.h"

namespace zelk {

// Appends the runs, in chain order, to the lists of their directions. A horizontal run may wander by `tolerance`.
// Runs do not pass the outline's start point.
void find_line_segments(POLY_STEP& outline, SegmentLists& segments, double tolerance);

// The summed extents of the runs of more than `min_steps` steps.
int straight_run_length(const POLY_STEP& outline, double tolerance, int min_steps);

}  // namespace zelk
