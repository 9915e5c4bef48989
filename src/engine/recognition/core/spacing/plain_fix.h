// Mends the spaces between the chosen words by their gaps alone.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void fix_spacing_plain(POLY_BASE_ILIST& regions);

}  // namespace zelk
