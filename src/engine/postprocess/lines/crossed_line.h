// A line together with the places where lines of the other direction cross it.
#pragma once

#include "engine/postprocess/lines/directed_line.h"

namespace zelk {

struct LineCrossing {
  LinePoint at;
  int width = 0;  // of the crossing line
  bool zone_edge = false;
};

struct CrossedLine : DirectedLine {
  using DirectedLine::DirectedLine;

  std::vector<LineCrossing> crossings;  // from start to end
};

// The values are the signs of a step towards that end.
enum class LineEnd { start = -1, end = 1 };

}  // namespace zelk
