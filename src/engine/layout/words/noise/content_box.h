// Finds the rectangle that holds the body of the page with its headers, footers and illustrations, but not the punch
// holes, shadows and stray marks along its edges.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

// Takes in the regions that belong with what `box` holds so far; repeat until it stops growing. The first three are
// the size of the image and its dots per inch.
void expand_page_content_box(int width, int height, int resolution, const POLY_BASE_ILIST& text_regions,
                             const POLY_BASE_ILIST& other_regions, ParseFlags flags, I2BOX& box);

// A single row of text that lies no deeper than `band` inside the top or bottom of the box, and is flush left, flush
// right or centred to within four times `side`.
bool is_headerfooter_text(const POLY_REGN& region, const I2BOX& box, int band, int side);

}  // namespace zelk
