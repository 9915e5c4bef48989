// Follows the dashed sides of a frame or table from corner to corner, as most are too short for the repeat search.
#pragma once

#include <functional>

#include "engine/layout/clumplines/repeats/repeat_chain.h"

namespace zelk {

// A side with the corners or crossings that no other side has taken yet. `level` is where the middle of it runs.
using TakeSide = std::function<void(const RepeatChain& side, int level)>;

// Gives `take` each side that can be reached from the ends of the row of dashes. It must make the side a line, as must
// have been done with the row.
void follow_frame(EDGES_GRID& grid, const RepeatChain& row, const TakeSide& take);

}  // namespace zelk
