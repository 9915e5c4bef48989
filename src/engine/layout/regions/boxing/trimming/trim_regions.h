// On Asian pages, where bits of a picture easily pass for characters: gives such clumps back to the graphic.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Answers the number of text regions trimmed. One that has nothing left becomes noise and leaves the list.
int trim_regions(const TidyPage& page);

// Only the ends of at most three lines, all on one side, reach into a large graphic.
bool few_lines_touch_graphic(const POLY_REGN& text, const POLY_REGN& graphic, int dpi);

}  // namespace zelk
