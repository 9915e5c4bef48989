// Rebuilds the boxes and polygons of regions from what they hold.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Reboxes all regions of both lists (`other` may be null), and drops the empty ones from the lists and the tree.
// Renumbering applies to a colour parse only.
void boxize_regions_boxup(POLY_BASE_ILIST& text, POLY_BASE_ILIST* other, bool colour_parse, ParseFlags flags,
                          bool renumber);
// The same for the text regions, after a step has split them.
inline void rebox_text_regions(const TidyPage& page) {
  boxize_regions_boxup(page.text, nullptr, page.colour_parse, page.flags, /*renumber=*/true);
}
inline void rebox_all_regions(const TidyPage& page) {
  boxize_regions_boxup(page.text, &page.other, page.colour_parse, page.flags, /*renumber=*/true);
}

// Gives each line the box of its clumps and underlines, the lines of one row a common box, and the region the
// rectangle around them. A line does not grow into those of `neighbours`. False when no usable line is left.
bool rebox_text_region(const POLY_BASE_ILIST& neighbours, POLY_REGN& region);
// The line boxes and the text tally only, within the region's present box.
void remeasure_region_lines(const POLY_BASE_ILIST& neighbours, POLY_REGN& region);
// Leaves it with a single plain line that spans it.
void rebox_nontext_region(POLY_REGN& region, ParseFlags flags);

// Makes the polygon the region's box, unless that adds much area or runs into another region.
bool replace_outline_by_box(POLY_REGN& region, const POLY_BASE_ILIST& text, const POLY_BASE_ILIST& other);

// Both do nothing without a parent. The second also hands up the ruling lines; the caller deletes the region.
void lift_children_to_parent(POLY_BASE& node);
void dissolve_region_into_parent(POLY_REGN& region);

// Makes the `order` numbers run from 0 without gaps; equal ones are told apart by position. The list keeps its order.
void renumber_regions_in_reading_order(POLY_BASE_ILIST& regions);

// At any depth below the node.
int count_subtree_nodes(const POLY_BASE& node);

}  // namespace zelk
