// Lets graphics take in the regions that lie in their boxes. A region stays `rectangular` only if no line of another
// is left inside its box; its neighbours then give way to it.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

void boxize_regions_boxes(const TidyPage& page);
// The same for the graphics that have just grown, which are reboxed first.
void boxize_regions_desnuggle(const TidyPage& page);

}  // namespace zelk
