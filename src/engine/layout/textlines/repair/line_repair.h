// Mends lines that were made in two pieces, or whose accents, indexes or punctuation became a line of their own.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// The lines must have their sublines. Answers the number of repairs; a repaired region loses BKREG_SUBLINES_DONE.
int repair_broken_textlines(POLY_BASE_ILIST& regions);

}  // namespace zelk
