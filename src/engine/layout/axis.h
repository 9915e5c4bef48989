// Lets one piece of code serve rows and columns: it is written for rows, and sees columns mirrored about the diagonal.
#pragma once

namespace zelk {

enum class RunAxis { row, column };

constexpr RunAxis across(RunAxis axis) { return axis == RunAxis::row ? RunAxis::column : RunAxis::row; }

// A point or box with x running along a line. Applied twice, it gives back the original.
template <class Shape>
constexpr Shape along_line(const Shape& shape, bool vertical) {
  return vertical ? shape.transposed() : shape;
}

// The same along an axis.
template <class Shape>
constexpr Shape along(RunAxis axis, const Shape& shape) {
  return along_line(shape, axis == RunAxis::column);
}

}  // namespace zelk
