// Reworks the bands of a non-text region so that one plain polygon can follow them, and makes regions of the bands
// that do not fit. `walk` stands in the list of non-text regions; the new regions follow it.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// Splits off thin upright strips, and the wings of bands that are much wider than the rest. The walk moves past the
// strips, which need no more work.
void split_region_by_line_width(POLY_REGN& region, POLY_BASE_IIT& walk, int dpi);
// The region keeps the lowest group of bands that hang together.
void split_region_by_vertical_gaps(POLY_REGN& region, POLY_BASE_IIT walk);
// Clips the bands where they run into text or a frame. A region that has none left becomes noise, and the walk returns
// to it.
void trim_lines_at_text_siblings(POLY_REGN& region, POLY_BASE_IIT& walk);

}  // namespace zelk
