// The marks that stand for "the same as above" in ledgers and lists.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

// Whether the clumps are nothing but pairs of ticks, sorted by x or not.
bool are_ditto_marks(const CLUMP_LIST& clumps);

}  // namespace zelk
