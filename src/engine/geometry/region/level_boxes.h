// Tells a thin character, such as a 1, from a scrap of a ruling line by the company it keeps.
#pragma once

#include <cstdlib>

#include "host/base/box.h"

namespace zelk {

// Whether the two share their top and their bottom, as the figures and capitals of one row do.
inline bool stand_level(const I2BOX& a, const I2BOX& b) {
  constexpr int tolerances_per_height = 8;
  const int tolerance = a.height() / tolerances_per_height;
  return std::abs(a.top - b.top) <= tolerance && std::abs(a.bottom - b.bottom) <= tolerance;
}

}  // namespace zelk
