// Tells the lines that belong to text from those that rule the page.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "host/image/pixels.h"

namespace zelk {

// Deletes the lines of the image's page that are strokes of large letters, parts of graphics or bars of a barcode.
// The text regions must have their blocking lines.
void mark_lines_touching_text(PIXELS& image, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions);

// The boxes of the horizontal ruling lines of all regions of the tree, parents first.
std::vector<tagRECT> create_hor_line_rects(const POLY_BASE_LIST& tree);

}  // namespace zelk
