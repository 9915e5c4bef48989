// Debug pictures of the colour parse.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/image/image.h"

namespace zelk {

// Either list or both, and the palette, may be null.
void display_color_parse(ImageSize page, const POLY_BASE_LIST* tree, const POLY_BASE_LIST* colour_outlines,
                         const Palette* palette);

// The cells with colour edges over a bilevel page.
void make_edge_map(const CImage& map, const CImage& page);

}  // namespace zelk
