// Finds text that was printed in dots.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Sets the region flags dot_matrix and fragmented, and never clears them. `resolution` is in dots per inch.
void detect_dot_matrix(POLY_BASE_ILIST& regions, int resolution);

}  // namespace zelk
