// Tidies the lines of a rendered page.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;
class PIXELS;

// Of the image only the palette is used.
void snap_page_line_ends(const PIXELS& image, CPage& page, POLY_BASE_LIST& tree);
// Joins collinear pieces and deletes duplicates.
void merge_page_lines(CPage& page, int dpi);

}  // namespace zelk
