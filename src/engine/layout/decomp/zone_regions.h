// Types the regions that stand for the caller's zones and puts them into the page's tree, before it is decomposed.
#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "engine/geometry/outline/outline_node.h"
#include "host/page/cell.h"
#include "host/page/descriptor.h"

namespace zelk {

struct ZoneOrigin {
  ZONETYPE type = ZONETYPE::text;
  int user_zone = -1;
  std::uint32_t character_filter = 1;
};

// Sets the region's type and parse controls, and marks it from_zone.
void set_region_kind_from_zonetype(ZONETYPE type, POLY_REGN& region);
// Makes it a container in which just that is looked for which the descriptor expects.
void set_region_flags_from_zone(PageDescriptor descriptor, POLY_REGN& region);

// Puts the region under the innermost node that encloses it, and the nodes there that it encloses under the region.
POLY_REGN* nest_region_in_tree(std::unique_ptr<POLY_REGN> region, POLY_BASE& node);

// Types the region and adds it. Table, automatic and ignore zones are nested unless `flat`; the others go right under
// the first root.
POLY_REGN* insert_region_in_order(std::unique_ptr<POLY_REGN> region, const ZoneOrigin& zone, POLY_BASE_LIST& tree,
                                  bool flat = false);

// The same, never nested, for the regions of a zone of several boxes. Their holes are not read.
void add_tree_to_outline(POLY_BASE_LIST regions, const ZoneOrigin& zone, POLY_BASE_LIST& tree);

// A line for each region, indented by its depth; for debugging.
std::string dump_region_tree(const POLY_BASE_LIST& tree, int depth = 0);

}  // namespace zelk
