// Takes the word breaks from the true character boxes, to measure recognition apart from word breaking.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Leaves the regions as make_words does. The boxes are those in pxy_grid; without any, each line is one word.
void make_cheat_words(POLY_BASE_ILIST& regions);

}  // namespace zelk
