// Removes what the scanner left along the edges of the page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"
#include "host/image/colour.h"

namespace zelk {

// The palette may be null.
void edge_noise_removal(int width, int height, int resolution, POLY_BASE_LIST& page_regions,
                        POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, const Palette* palette,
                        ParseFlags flags);

}  // namespace zelk
