#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// Reads an I, an l and a 1 as they are printed where no word tells: in codes, numbers and lone letters.
void keep_clear_strokes(const POLY_BASE_ILIST& regions);

}  // namespace zelk
