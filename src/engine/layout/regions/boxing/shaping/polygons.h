// Gives the regions that are no longer `rectangular` a polygon that follows their lines.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Text is also cut back from tables. Regions may be split, and those left with nothing leave the lists.
void boxize_regions_polygons(const TidyPage& page);

}  // namespace zelk
