// Walks round the outside of a group of rectangles.
#pragma once

#include <span>
#include <vector>

#include "host/base/box.h"

namespace zelk {

struct RectilinearPath {
  I2COORD start;
  std::vector<I2COORD> edges;

  // Lengthens the last edge when the step runs along it.
  void append_outline_step(I2COORD step);
};

// The outer boundary of the rectangles that hang together with the topmost one. It starts at that rectangle's top
// left corner and first runs down. No rectangles give no edges.
RectilinearPath rects_to_outline(std::span<const tagRECT> rects);

}  // namespace zelk
