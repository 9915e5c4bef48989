// Breaks the text lines into words as the true characters in pxy_grid say.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void make_cheat_words(POLY_BASE_ILIST& regions);

}  // namespace zelk
