// Tells the lines that belong to text from those that rule the page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/image/pixels.h"

namespace zelk {

void mark_lines_touching_text(PIXELS& image, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions);

}  // namespace zelk
