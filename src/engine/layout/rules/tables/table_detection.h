// A table with a filled header is no grid of thin strokes, and the cutter can do little with it while it is whole.
#pragma once

#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

// The parts of such a table, above and below the edges of its header, to take the outline's place. Empty for any other
// outline. The crossing lines are those that the cutter found on it.
POLY_BASE_LIST split_table_at_header(const LineSearch& search, const POLY_STEP& outline, const CrossingLines& accepted,
                                     const CrossingLines& rejected);

}  // namespace zelk
