// Takes the sublines of the letters from their fonts instead of their text lines.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// A letter whose sublines change loses its choices, to be classified again.
void make_font_xheights(const POLY_BASE_ILIST& regions);

}  // namespace zelk
