// The areas of a page whose colours the MRC layers must keep: its graphics and pictures, less the text on them.
#pragma once

#include <span>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "host/image/pixels.h"

namespace zelk {

// `cell_map` has a byte for each 8 x 8 pixels, above 1 where the colour parse saw something; the ink of the graphics is
// added to it, and the areas are shrunk to its marks. It may be empty.
void build_mrc_color_map(PIXELS& page, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, CImage& cell_map,
                         std::vector<tagRECT>& areas);

// Cuts every rectangle of `cutters` out of those of `rects`.
void subtract_rect_list(std::vector<tagRECT>& rects, std::span<const tagRECT> cutters);
// Appends what `list` does not cover yet.
void add_rects_without_overlap(std::vector<tagRECT>& list, std::vector<tagRECT> rects);

}  // namespace zelk
