// The middle of a box, for the tests of whether an outline runs along its sides.
#pragma once

#include <cstdint>

#include "host/base/box.h"

namespace zelk {

// What bands of these widths along its sides leave of the box. Where two bands meet, it shrinks to the centre line.
inline I2BOX box_core(const I2BOX& box, int margin_x, int margin_y) {
  I2BOX core = box.grown(-margin_x, -margin_y);
  if (core.right < core.left) core.left = core.right = static_cast<std::int16_t>(box.centre_x());
  if (core.bottom < core.top) core.top = core.bottom = static_cast<std::int16_t>(box.centre_y());
  return core;
}

// The same for bands about `tolerance` wide, of which an elongated box gets more even ones. The box must not be empty.
I2BOX box_interior(const I2BOX& box, I2COORD tolerance);

}  // namespace zelk
