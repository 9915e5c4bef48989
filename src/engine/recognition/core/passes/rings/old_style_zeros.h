// An old-style 0 is as high as an "o", and to the classifiers they are one letter. But where a pen drew the "o" with
// thick sides, the 0 is an even ring.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads "0," for "o," and "30x" for "3ox" where the ring is not drawn as the other "o" of its font.
void restore_old_style_zeros(const POLY_BASE_ILIST& regions);

}  // namespace zelk
