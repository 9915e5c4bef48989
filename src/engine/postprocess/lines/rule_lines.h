// Settles the page's lines against each other and against its frames.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// Makes one frame of two that are closely nested, and doubles the borders along which two lines run. Answers the
// number of merged pairs.
int add_rulelines(CPage& page);

// The frame along whose border the line runs best, or -1.
int find_frame_for_line(const RLINE& line, bool horizontal, const CPage& page);

// Deletes the lines that run just inside a frame's border; answers their number.
int remove_line_zones_from_frame_boundaries(CPage& page);

// Makes a double line of each pair of close parallel lines, and deletes every discarded line. Answers the number of
// pairs.
int tidy_page_rule_lines(CPage& page);

// Deletes the vertical lines and those that only repeat the border of a frame.
void delete_marked_lines(CPage& page);

struct LineCounts {
  int horizontal = 0;
  int vertical = 0;
};

// Adds the ruling lines of all regions in the subtree.
void count_region_lines_by_direction(const POLY_BASE& root, LineCounts& counts);

}  // namespace zelk
