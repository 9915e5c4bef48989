// Turns the text areas of a block's cell map into TEXT regions.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CPage;

// Adds the regions to the block, largest first, each with the block's clumps that lie in it. With `columns` the text
// areas are first cut apart, and the cuts are left in the block's `colcuts` in page pixels. The cells of the regions
// become text_area, and the map loses the directions of its text. `page` may be null.
void make_text_regions(POLY_REGN& block, TTBK_INFO& maps, const CPage* page, bool columns, ParseFlags flags);

// Moves the vertices of a polygon into the rectangle. Chain-code outlines and the node's children stay as they are.
void clip_region(POLY_BASE& node, const I2BOX& limits);

}  // namespace zelk
