// Makes regions of the large rectangles among the outlines of a palette page, and thins out the rest of its tree.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PIXELS;

// A rectangle of one colour becomes a box region, or a container when it is a user zone. One that is only the inside
// of its parent's frame gives that box its colour and is dissolved.
void make_page_image_boxes(POLY_BASE_LIST& nodes, const PIXELS& image);

// Dissolves the outlines inside boxes and cells that consist of a few long straight sides.
void dissolve_frame_outlines(POLY_BASE_LIST& nodes, const PIXELS& image);

// Below an outline that lies directly in a region, only regions and ruling lines stay.
void remove_nested_outlines(POLY_BASE_LIST& tree, int bits_per_pixel);

}  // namespace zelk
