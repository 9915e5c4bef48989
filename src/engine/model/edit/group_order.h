// The order of the candidates that start at one clump.
#pragma once

#include <memory>
#include <utility>

#include "engine/model/clump/candidate.h"

namespace zelk {

// After all that span no more clumps.
inline CLUMPGRP* insert_by_clump_count(std::unique_ptr<CLUMPGRP> group, CLUMPGRP_LIST& list) {
  auto it = list.begin();
  while (it && it->clump_count <= group->clump_count) ++it;
  return it.insert(std::move(group));
}

// Makes all candidates of an ending list end at another clump, or at none.
inline void redirect_endings(const CLUMPGRP_ILIST& ending, CLUMP* end) {
  for (CLUMPGRP* group : ending.pointers()) group->set_end(end);
}

}  // namespace zelk
