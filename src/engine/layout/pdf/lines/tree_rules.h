// Adds to, marks and weeds the ruling lines in the tree of a palette page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// Makes a flat outline of the bilevel image a ruling line of the innermost region that covers it. False, and the
// outline is gone, when there is none or when the tree has that line already.
bool flat_outline_to_rule_line(POLY_BASE_LIST& tree, std::unique_ptr<POLY_BASE> outline);

// Gives the letters in an area of the bilevel image back the ink that the tree's ruling lines cover.
void apply_line_removal_in_area(CImage& image, const tagRECT& area, const POLY_BASE_LIST& tree);

// A line that runs within a text zone for most of its length is an underline.
void mark_text_span_rule_lines(const CPage& page, POLY_BASE_LIST& tree);

// The strokes of a drawing are no ruling lines, unless text lies round them.
void drop_graphic_rule_lines(POLY_BASE_LIST& tree);

}  // namespace zelk
