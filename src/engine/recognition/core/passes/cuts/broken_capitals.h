// A capital whose stem has come off looks like two characters.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads "B" for "13" where PCC sees it in the two together. CSEL sees a B in any 1 that stands close to a 3: the number
// 25132 would be read as "25B2".
void rejoin_broken_capitals(const POLY_BASE_ILIST& regions);

}  // namespace zelk
