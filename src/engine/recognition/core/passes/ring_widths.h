#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// Reads the rings of codes and formulas as the page's own figures say. A zero of "1,200" is one, and in nearly all
// faces an O is wider: by a tenth in Caladea, by half in Times.
void tell_zeros_by_width(const POLY_BASE_ILIST& regions);

}  // namespace zelk
