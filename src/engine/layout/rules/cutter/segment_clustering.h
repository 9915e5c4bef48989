// Groups the segments of one direction that lie on one straight line.
#pragma once

#include "engine/layout/rules/cutter/crossing_line.h"

namespace zelk {

// Makes lines of the segments if there are none yet, merges lines whose offsets are within the tolerance, and splits
// them at gaps of half an inch.
void cluster_segments(int direction, LINE_SEGMENT_LIST& segments, CROSSING_LINE_LIST& lines, int dpi, double tolerance);

// Drops a short first or last segment that steps off its line.
void trim_end_hooks(int direction, CROSSING_LINE_LIST& lines);

// Moves the other's segments into their places. The line keeps its offset.
void merge_crossing_lines(CROSSING_LINE& line, std::unique_ptr<CROSSING_LINE> other);

}  // namespace zelk
