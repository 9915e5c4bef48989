// Brings the coloured boxes of a page into its tree of zone regions, before decomposition.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/image/image.h"

namespace zelk {

// The palette may be null.
void merge_color_regions_into_zones(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST& colour_regions,
                                    Resolution resolution, const Palette* palette);

}  // namespace zelk
