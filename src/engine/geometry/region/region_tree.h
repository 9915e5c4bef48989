// Builds trees of regions from boxes, and puts them into reading order.
#pragma once

#include <span>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// The outlines of the union of the boxes, as rectilinear regions of type CONT: an outline holds its holes, and a hole
// the outlines inside it. Boxes that meet only in a corner stay apart; empty boxes are ignored.
POLY_BASE_LIST boxarray_to_tree(std::span<const I2BOX> boxes);

// Moves the regions of every level of the tree to the front of their list, in reading order unless all of them lie in
// user zones, and appends those that later stages work on to `text` or `other`, parents first. Text that is not to be
// read becomes CGRR; with `table_cells`, so does the text inside tables.
void sort_and_extract_regions(POLY_BASE_LIST& tree, POLY_BASE_ILIST& text, POLY_BASE_ILIST& other, bool table_cells);

// The nearest ancestor that is a region, or null.
POLY_REGN* enclosing_region(const POLY_BASE& node);

// Regions in one column go from top to bottom, others from left to right. This is no strict weak order.
int region_order_cmp(const POLY_BASE& a, const POLY_BASE& b);

}  // namespace zelk
