// The step in which a palette page gets its text, tables and graphics.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

// Leaves regions for all three in the tree, and the page's lines and OCR zones as the host laid them out. Does nothing
// for an image without a page. The classifier may be null.
void make_text_and_graphics_zones(POLY_BASE_LIST& tree, CLASSAPI* classifier, PIXELS& image);

}  // namespace zelk
