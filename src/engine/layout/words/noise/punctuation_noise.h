// Cleans text lines of small marks that are neither characters nor punctuation, going by how the characters read with
// and without them. The page pipeline must not use it yet: the language model has no scores for noise, so all text
// would count as such.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// The clumps must stand classified in their lines, and measure_region_dot_size have run. What is taken out goes to the
// regions' noise_clumps; lines and regions that are left empty are deleted.
void remove_punctuation_noise(POLY_BASE_ILIST& regions);

}  // namespace zelk
