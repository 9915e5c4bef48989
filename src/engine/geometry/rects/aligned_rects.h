// Evens out the small steps in the sides of a shape that is given as a stack of bands.
#pragma once

#include <span>
#include <vector>

#include "host/base/box.h"

namespace zelk {

// Merges each run of bands whose widths differ by less than the tolerance (at least 4) into one rectangle.
std::vector<tagRECT> merge_aligned_rects(std::span<const tagRECT> bands, int tolerance);

}  // namespace zelk
