// Finds text that was printed in dots.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void detect_dot_matrix(POLY_BASE_ILIST& regions, int resolution);

}  // namespace zelk
