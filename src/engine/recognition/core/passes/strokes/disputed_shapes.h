// Some faces give the Q a tail so short that it passes for an O. The classifiers offered both, and took the wrong one:
// "Quiz" would be read as "Ouiz". So do some Greek faces with a narrow "ο": "όλα" would be read as "ρλα".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void settle_disputed_shapes(const POLY_BASE_ILIST& regions);

}  // namespace zelk
