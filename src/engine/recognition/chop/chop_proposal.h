// A cut that a chopper offers for a candidate character.
#pragma once

#include "engine/geometry/outline/chop_point.h"

namespace zelk {

// A line between whole outlines: slope * x + y = doubled_position / 2, or for the upright slope x alone.
struct Separation {
  static constexpr int upright = 1;

  int slope = upright;
  int doubled_position = 0;
};

struct ChopProposal {
  I2COORD start;  // the cut runs from here to start + vector
  I2COORD vector;
  I2COORD side;  // sorts the outlines that are not cut: those to the left of it make the first piece

  // What the chopper that made it needs to carry it out.
  Separation separation{};
  CHOP_PT_LIST seam{};

  I2COORD end() const { return start + vector; }
};

}  // namespace zelk
