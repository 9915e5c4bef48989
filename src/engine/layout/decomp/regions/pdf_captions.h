// On a textual PDF page, settles which text next to or inside a new graphics region belongs to it.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Small lone text regions of the block that lie close to the graphic become CGRR, and the graphic a rectangle around
// itself and them.
void absorb_caption_regions(POLY_REGN& block, POLY_REGN& graphic, int y_resolution);

// Turns swallowed text back into TEXT regions of the block: that below a NONB region, or else that within its box.
void restore_text_in_graphics(POLY_REGN& block, POLY_REGN& graphic);

}  // namespace zelk
