// Turns an image into the outline tree: every shape that a later stage looks at is traced here.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PIXELS;

// Makes a page-sized region the only member of the list; the former members become its children.
POLY_REGN* make_master_outline(int width, int height, POLY_BASE_LIST& list);
// Adds a region of that shape to the list, after its first member.
POLY_REGN* make_master_outline(const I2BOX& box, POLY_BASE_LIST& list);

// Fills the regions with the outlines of their own area, in front of the child regions, which are filled too.
// A bilevel image gives black outlines and holes, with levels not yet set. An 8-bit image gives the outlines of its
// colours, all under the first node.
//
// With `use_zones`, what the page's zones exclude is left out; an 8-bit image is painted over there.
void complete_outline_tree(PIXELS& image, POLY_BASE_LIST& nodes, bool use_zones = false);

// Deletes the hole below `node` that merely repeats the region's own boundary; false when there is none.
bool remove_region_hole(const POLY_REGN& region, POLY_BASE& node);

}  // namespace zelk
