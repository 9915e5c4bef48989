// Tells real text from the labels and stray marks that belong to a graphic.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Children of the graphic reach past the region on the left, on the right, and above or below.
bool is_enclosed_by_outlines(const POLY_BASE& graphic, const POLY_REGN& region);
// Its clumps are poor evidence of text, or make poor lines.
bool is_graphic_like_text_region(const POLY_REGN& region);
bool graphic_may_swallow(const POLY_REGN& graphic, const POLY_REGN& text, const TidyPage& page);

// Makes the region a child of the graphic that gives no zone of its own. The caller takes it out of the lists.
void swallow_region(POLY_REGN& graphic, POLY_REGN& region);

}  // namespace zelk
