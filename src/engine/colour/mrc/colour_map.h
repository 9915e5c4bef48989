// The areas of a page whose colours the MRC layers must keep.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "host/image/pixels.h"

namespace zelk {

// `cell_map` may be empty.
void build_mrc_color_map(PIXELS& page, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, CImage& cell_map,
                         std::vector<tagRECT>& areas);

}  // namespace zelk
