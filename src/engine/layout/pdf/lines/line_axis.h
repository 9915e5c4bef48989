// Lets the code for horizontal page lines serve the vertical ones.
#pragma once

#include "engine/layout/axis.h"
#include "host/page/rule_line.h"

namespace zelk {

// The fields of an RLINE by what they mean for one direction.
struct LineAxis {
  RunAxis axis;
  int RLINE::*from;  // along the line
  int RLINE::*to;
  int RLINE::*level;  // across it, at `from`
  int RLINE::*far_level;

  bool has(const RLINE& line) const { return axis == RunAxis::row ? line.horizontal() : line.vertical(); }
};

inline constexpr LineAxis horizontal_lines{RunAxis::row, &RLINE::x1, &RLINE::x2, &RLINE::y1, &RLINE::y2};
inline constexpr LineAxis vertical_lines{RunAxis::column, &RLINE::y1, &RLINE::y2, &RLINE::x1, &RLINE::x2};

}  // namespace zelk
