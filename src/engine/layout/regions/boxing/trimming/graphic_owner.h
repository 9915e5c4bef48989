// Shares out the space between a region and the siblings that overlap it, and finds the graphic that it belongs to.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// The graphic among the siblings that comes nearest to the region's lines or surrounds them; null if none does. On the
// way it cuts the siblings' bands, and moves the limits of the lines on both sides apart.
POLY_REGN* find_owning_graphic(POLY_REGN& region, const TidyPage& page);

}  // namespace zelk
