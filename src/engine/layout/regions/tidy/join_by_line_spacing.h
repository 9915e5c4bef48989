// Joins a text region with the one below it where the text simply goes on.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Does nothing when the text of tables is to be kept apart.
void join_by_linespacing(const TidyPage& page);

// The region whose first line is nearest below the last line of this one. Null when there is none, or when the edge of
// a third region in the gap makes the answer doubtful.
POLY_REGN* find_region_below(const POLY_BASE_ILIST& text, const POLY_REGN& region);

}  // namespace zelk
