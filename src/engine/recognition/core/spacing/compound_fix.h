// Splits the compounds that are really several words.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// True when a region has gained a space.
bool fix_compounds(POLY_BASE_ILIST& regions);

}  // namespace zelk
