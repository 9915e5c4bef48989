#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// Thermal print fades first at the sides of a line, and there prices mostly end in a zero. What is left of it looks
// like a C or a bracket: "50.00" would be read as "50.0C", and "20.00" as "26.00".
void restore_faded_zeros(const POLY_BASE_ILIST& regions);

}  // namespace zelk
