// Tells a thin character, such as a 1, from a scrap of a ruling line, and ditto marks from dirt, by the company they
// keep.
#pragma once

#include <algorithm>
#include <cstdlib>

#include "host/base/box.h"

namespace zelk {

inline bool stand_close(int a, int b, int tolerance) { return std::abs(a - b) <= tolerance; }

// Whether the two share their top and their bottom, as the figures and capitals of one row do.
inline bool stand_level(const I2BOX& a, const I2BOX& b) {
  constexpr int tolerances_per_height = 8;
  const int tolerance = a.height() / tolerances_per_height;
  return std::abs(a.top - b.top) <= tolerance && std::abs(a.bottom - b.bottom) <= tolerance;
}

// Whether they are alike, narrow and side by side, as the two ticks of a ditto mark are.
inline bool are_twin_ticks(const I2BOX& left, const I2BOX& right) {
  constexpr double least_aspect = 1.7;
  const int height = left.height();
  const int gap = right.left - left.right;
  return stand_close(left.top, right.top, std::max(1, height / 6)) &&
         stand_close(left.bottom, right.bottom, std::max(1, height / 6)) &&
         stand_close(left.width(), right.width(), std::max(1, left.width() / 4)) &&
         height >= least_aspect * left.width() && gap >= 0 && gap <= 2 * height;
}

}  // namespace zelk
