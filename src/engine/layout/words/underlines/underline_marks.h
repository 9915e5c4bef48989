// Marks the clumps that stand on an underline.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void set_underline_flags(POLY_BASE_ILIST& regions);

}  // namespace zelk
