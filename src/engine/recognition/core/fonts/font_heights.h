// Gives the clumps of each word the sublines of its font.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void make_font_xheights(POLY_BASE_ILIST& regions);

}  // namespace zelk
