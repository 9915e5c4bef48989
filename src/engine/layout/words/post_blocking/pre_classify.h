// Gives every clump of the page its first choices.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// With the spaces.
int count_block_clumps(const POLY_BASE_ILIST& regions);

// Makes the region's language the current one. On a page of one language, a region without any gets that.
void select_region_language(POLY_REGN& region);

// `total` is the number of clumps, for the progress reports. Stops when the run is cancelled.
void pre_classify(int total, POLY_BASE_ILIST& regions);

}  // namespace zelk
