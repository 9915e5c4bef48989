// All that outlines need to know of regions, which are built on top of them.
#pragma once

#include <memory>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// What a region adds to full_area: only frames, tables and containers have an area of their own.
int region_own_area(const POLY_BASE& region);
// A region made from a zone keeps its box whatever grows inside it.
bool has_fixed_box(const POLY_BASE& node);
// The region's polygon and attributes, without its contents.
std::unique_ptr<POLY_BASE> copy_region(const POLY_BASE& region);

}  // namespace zelk
