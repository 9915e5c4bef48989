// In small bold print and in some italics a slash is taken for a 1, and a date becomes a number: "26/07/1978" would be
// read as "2610711978". No dictionary can tell, but the shape of the stroke does.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads the strokes between two figures as slashes where they are.
void restore_slashes_between_figures(const POLY_BASE_ILIST& regions);

}  // namespace zelk
