// Brings the coloured boxes of a page into its tree of zone regions, before decomposition.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/image/image.h"

namespace zelk {

// Each box that the text keeps to becomes a rectangular container, so that no text region will reach across its
// border. The outlines that became one are flagged `decomposed`. The palette may be null.
void merge_color_regions_into_zones(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST& colour_regions,
                                    Resolution resolution, const Palette* palette);

}  // namespace zelk
