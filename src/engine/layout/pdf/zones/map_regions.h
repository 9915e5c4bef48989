// Turns the cell map of a palette page, and the user's zones, into regions of its tree.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/pdf/zones/zone_map.h"

namespace zelk {

// Adds a graphic for each connected area of non-text cells that the mask allows, and a region for each user zone that
// holds no text to be read.
void make_regions_from_maps(POLY_BASE_LIST& tree, const CPage& page, const PIXELS& image, CellMap& map,
                            const std::optional<ValueMap>& mask);

// Marks a margin beside the text, and takes back the bridges that lie only in text and its margins.
void tidy_map_marks(CellMap& map);

// Puts the region under the innermost region that holds nearly all of it, and the regions there that it holds under
// itself. When `strict`, text regions neither take it nor are taken. Null, and the region is gone, when none holds it.
POLY_REGN* insert_region_in_tree(POLY_BASE_LIST& tree, std::unique_ptr<POLY_REGN> region, bool strict);

// The connected parts of the zone.
POLY_BASE_LIST regions_of_zone(const CZone& zone);

}  // namespace zelk
