// Finishes the regions that hold other regions: frames, tables and graphics containers.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/decomp/regions/nontext_regions.h"

namespace zelk {

// The last step for a block. `child_blocks` counts the blocks inside it that became regions.
void decomp_containers(POLY_REGN& block, int child_blocks, const NontextOptions& options);

// Deletes the outlines of the frames that enclose one of the text regions; what lay inside them stays.
void consolidate_containers(POLY_BASE_LIST& tree, const POLY_BASE_ILIST& text_regions);

// Positive when the text at and below the region is mostly light on dark.
int inverse_text_balance(const POLY_REGN& region);

// Moves the frames and grids that span the region to `out`, in order along the page's diagonal. The first child sets
// the direction, and the answer is negative when that is across the width, positive when down the height.
int extract_spanning_boxes(POLY_REGN& region, POLY_BASE_LIST& out);

// Makes the outermost text regions below `subtree` children of `target`, which must not lie below it.
void move_text_regions_under(POLY_BASE& target, POLY_BASE& subtree);

bool subtree_has_region(const POLY_BASE_LIST& nodes);

}  // namespace zelk
