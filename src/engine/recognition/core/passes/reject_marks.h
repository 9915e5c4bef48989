// Marks the doubtful characters among the chosen words.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

enum class REJECT_MODE {
  none,
  unsettled_words,
  unconfirmed,   // no other choice of the candidate agrees
  not_adaptive,  // no adaptive classifier agrees
};

// Sets or clears `rejected` on every choice of the regions' paths.
void mark_rejects(const POLY_BASE_ILIST& regions, REJECT_MODE mode);

}  // namespace zelk
