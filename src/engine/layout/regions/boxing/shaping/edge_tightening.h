// Pulls the horizontal edges of a region's polygon in onto the outlines that it holds.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// The polygon stays as it is unless the result has one run in every row.
void tighten_outline_edges(POLY_REGN& region);

}  // namespace zelk
