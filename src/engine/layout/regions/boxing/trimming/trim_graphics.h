// Lets a graphic absorb the smaller graphics that belong to it.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// True when one was absorbed. Where a graphic then falls into pieces, these are marked `absorbed_others`.
bool boxize_regions_trimgr(const TidyPage& page);

// Marks the region if it has too many outlines to be measured one by one.
void note_many_outlines(POLY_REGN& region);

}  // namespace zelk
