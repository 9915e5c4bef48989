/*
 * Turns negative overlaps into gaps: 3 across and 4 down give distance 5.
 */
#include "host/base/box.h"

namespace zelk {

int I2BOX::distance(const I2BOX& other) const {
  const double across = std::max(0, -h_overlap(other));
  const double down = std::max(0, -v_overlap(other));
  return static_cast<int>(std::sqrt(across * across + down * down));
}

}  // namespace zelk
