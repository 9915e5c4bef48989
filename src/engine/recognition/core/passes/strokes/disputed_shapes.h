// Some faces give the Q a tail so short that it passes for an O: "Quiz" would be read as "Ouiz". Some Greek faces have
// so narrow an "ο" that "όλα" would be read as "ρλα". The classifiers offer both, and the shape tells which it is.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void settle_disputed_shapes(const POLY_BASE_ILIST& regions);

}  // namespace zelk
