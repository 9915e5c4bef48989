// Gives a non-text region its polygon, and cuts out of it the holes in which the lines of its siblings lie.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// `walk` stands at the region, which must have bands. When a hole cuts it in pieces it is deleted, and the walk stands
// at the first of the pieces that are listed in its place.
void notch_region_at_siblings(POLY_REGN& region, POLY_BASE_IIT& walk);

}  // namespace zelk
