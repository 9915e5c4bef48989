// Turns the boxes that decomposition found into frames of the page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"
#include "host/page/retain_colour.h"

namespace zelk {

// Also decides the page's colour, and marks the page lines that serve as borders. The palette may be null.
void add_frames(POLY_BASE_ILIST& non_text_regions, const Palette* palette, CPage& page, RetainColour retain);

}  // namespace zelk
