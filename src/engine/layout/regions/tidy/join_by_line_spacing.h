// Joins a text region with the one below it where the text simply goes on.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Does nothing when the text of tables is to be kept apart.
void join_by_linespacing(const TidyPage& page);

}  // namespace zelk
