// Finds the words that are set in small capitals.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Marks such words of the regions' paths and their clumps, reads their letters as capitals, and gives them fonts that
// know their height.
void set_smallcaps(const POLY_BASE_ILIST& regions);

}  // namespace zelk
