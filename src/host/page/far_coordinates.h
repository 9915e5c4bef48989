// Draws in what a caller has put far beyond any page, so that sums and products of it still fit an int.
#pragma once

#include <algorithm>

#include "host/page/cell.h"

namespace zelk {

constexpr int drawn_in(int coordinate) {
  constexpr int farthest = 4 * max_coordinate;
  return std::clamp(coordinate, -farthest, farthest);
}

constexpr tagRECT drawn_in(const tagRECT& rect) {
  return {drawn_in(rect.left), drawn_in(rect.top), drawn_in(rect.right), drawn_in(rect.bottom)};
}

constexpr CELL_INFO drawn_in(CELL_INFO cell) {
  cell.rect = drawn_in(cell.rect);
  return cell;
}

constexpr RLINE drawn_in(RLINE line) {
  for (int RLINE::*number : {&RLINE::x1, &RLINE::y1, &RLINE::x2, &RLINE::y2, &RLINE::width}) {
    line.*number = drawn_in(line.*number);
  }
  return line;
}

}  // namespace zelk
