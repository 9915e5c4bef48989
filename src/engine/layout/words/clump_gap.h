// The white between two clumps of a line.
#pragma once

#include "engine/model/clump/clump.h"

namespace zelk {

// In columns; negative where their boxes overlap.
inline int gap_between(const CLUMP& left, const CLUMP& right) { return right.box.left - left.box.right; }

}  // namespace zelk
