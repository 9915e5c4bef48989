// The marks that stand for "the same as above" in ledgers and lists.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Two ticks in a column of their own look like "n", "II" or dirt, as no letter beside them tells their height. The
// entries of their row do.
void restore_ditto_marks(const POLY_BASE_ILIST& regions);

}  // namespace zelk
