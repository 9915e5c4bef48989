// Makes and tidies the page lines of a palette page.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;
class PIXELS;

// Appends a line for each ruling line of the tree. Of the image only the palette is used, here and below.
void make_page_lines_from_rule_lines(CPage& page, const PIXELS& image, const POLY_BASE_LIST& tree);
// Joins collinear pieces and deletes duplicates.
void merge_page_lines(CPage& page, int dpi);
// Makes one line of two close strokes, and sorts the lines: horizontal ones downwards, then vertical ones rightwards.
void join_double_page_lines(CPage& page);

// Carries each end on to a crossing line, or along the side of a box, of the line's own colour.
void snap_page_line_ends(const PIXELS& image, CPage& page, POLY_BASE_LIST& tree);
// Both add borders of no width: round the boxes that have no drawn frame, and round the table zones.
void add_box_frame_lines(CPage& page, const POLY_BASE_LIST& tree);
void add_table_zone_frame_lines(CPage& page);

}  // namespace zelk
