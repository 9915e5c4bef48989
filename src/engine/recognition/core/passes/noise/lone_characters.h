// A character in a box of its own, as in the comb field of a form or the quantity column of a bill, has no word and no
// line to vouch for it. A 1 then looks much like a scratch and is taken for noise.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Clears the noise mark of those that stand level with a sound one close by, and of digits level with a number.
void keep_lone_characters_in_rows(POLY_BASE_ILIST& regions);

}  // namespace zelk
