// In Greek a raised dot is the semicolon. The classifiers see little but its height to tell it from a full stop.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Tells full stops, raised dots and apostrophes by the letters beside them, and gives back the dots that were taken for
// a part of the letter before them.
void settle_greek_dots(const POLY_BASE_ILIST& regions);

}  // namespace zelk
