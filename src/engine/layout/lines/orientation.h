// The code for ruling lines is written for horizontal ones, and sees a vertical one mirrored about the diagonal.
#pragma once

namespace zelk {

// A point or box with x running along the line. Applied twice, it gives back the original.
template <class Shape>
constexpr Shape along_line(const Shape& shape, bool vertical) {
  return vertical ? shape.transposed() : shape;
}

}  // namespace zelk
