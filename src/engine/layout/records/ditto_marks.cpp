/*
 * Recognises ditto marks by pooling the outline boxes of all clumps, so that the two ticks of a
 * pair may share a clump or not, and testing them two by two from left to right.
 */
#include "engine/layout/records/ditto_marks.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/level_boxes.h"
#include "engine/model/clump/clump.h"

namespace zelk {

bool are_ditto_marks(const CLUMP_LIST& clumps) {
  std::vector<I2BOX> ticks;
  for (const CLUMP& clump : clumps) {
    for (const POLY_BASE& outline : clump.outlines) ticks.push_back(outline.box);
  }
  std::ranges::sort(ticks, {}, &I2BOX::left);
  if (ticks.empty() || ticks.size() % 2 != 0) return false;
  for (std::size_t i = 0; i < ticks.size(); i += 2) {
    if (!are_twin_ticks(ticks[i], ticks[i + 1])) return false;
  }
  return true;
}

}  // namespace zelk
