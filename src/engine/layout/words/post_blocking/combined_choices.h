// Gives the characters of all words the combined choices that the recognition core starts from.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Stops after a region when the run is cancelled.
void setup_comb_chs(POLY_BASE_ILIST& regions);

}  // namespace zelk
