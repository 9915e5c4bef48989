// The order in which the clumps of a region are handed to its lines.
#pragma once

#include <tuple>

#include "engine/model/clump/clump.h"

namespace zelk {

inline bool compare_clumps_by_x(const CLUMP& a, const CLUMP& b) {
  return std::tie(a.box.left, a.box.right, a.box.bottom, a.box.top) <
         std::tie(b.box.left, b.box.right, b.box.bottom, b.box.top);
}

}  // namespace zelk
