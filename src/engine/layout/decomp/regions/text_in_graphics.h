// On a textual PDF page, gives back the text that a new graphics region has taken.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Turns swallowed text back into TEXT regions of the block: that below a NONB region, or else that within its box.
void restore_text_in_graphics(POLY_REGN& block, POLY_REGN& graphic);

}  // namespace zelk
