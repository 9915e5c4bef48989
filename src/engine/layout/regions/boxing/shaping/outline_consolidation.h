// The polygons of a colour parse, which are united from boxes and then rid of their small steps.
#pragma once

#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Boxes that tile a rectilinear polygon of any shape, from top to bottom.
std::vector<I2BOX> outline_boxes(const POLY_VECT& polygon);
// Makes the polygon its union with the boxes, without holes; the first piece of it, should it fall apart.
void add_boxes_to_outline(POLY_REGN& region, const std::vector<I2BOX>& boxes);

// Unites the region's bands, which it loses. A single piece becomes its polygon; several are answered instead.
POLY_BASE_LIST split_graphics_region(POLY_REGN& region);

// Fills the small notches and steps in which no line of another region lies.
void consolidate_region_outline(POLY_REGN& region, const TidyPage& page);
void rebuild_lines_from_outline(POLY_REGN& region);

// Tests the regions that this one may not grow into.
template <class Test>
bool any_obstacle(const POLY_REGN& region, const TidyPage& page, Test test) {
  const auto is_hit = [&](const POLY_REGN& other) { return !is_in_subtree(other, region) && test(other); };
  const auto is_barred = [&](const POLY_REGN& other) { return must_keep_out_of(region, other) && is_hit(other); };
  return any_region(page.text, is_hit) || any_region(page.other, is_barred);
}

}  // namespace zelk
