// The kinds of ruling line that come as a horizontal and a vertical one.
#pragma once

#include "engine/geometry/outline/outline_flags.h"

namespace zelk {

constexpr POLY_SHAPE line_shape(bool vertical) {
  return vertical ? POLY_SHAPE::vertical_line : POLY_SHAPE::horizontal_line;
}
constexpr POLY_SHAPE border_shape(bool vertical) {
  return vertical ? POLY_SHAPE::vertical_border : POLY_SHAPE::horizontal_border;
}

constexpr bool is_line_shape(POLY_SHAPE shape) {
  return shape == POLY_SHAPE::horizontal_line || shape == POLY_SHAPE::vertical_line;
}
constexpr bool is_border_shape(POLY_SHAPE shape) {
  return shape == POLY_SHAPE::horizontal_border || shape == POLY_SHAPE::vertical_border;
}

}  // namespace zelk
