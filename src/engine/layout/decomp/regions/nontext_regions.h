// Turns the cells that are left after the text regions into graphics and picture regions.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

struct NontextOptions {
  int y_resolution = 300;
  bool has_colour_map = false;  // The colour parse has mapped the page.
  bool textual_pdf = false;
  bool vertical = false;  // The page is parsed for vertical text.
};

// Each new region takes the block's clumps, outlines and regions that lie in it. Areas with too little content give no
// region.
void make_nontext_regions(POLY_REGN& block, CellMap& map, const NontextOptions& options);

// Makes the whole page, the first node of the tree, one picture region, and appends that to `regions`.
void create_fullpage_graphic(POLY_BASE_LIST& tree, POLY_BASE_ILIST& regions);

}  // namespace zelk
