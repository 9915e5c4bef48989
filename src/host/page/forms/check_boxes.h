// The small squares that a form gives to be ticked.
#pragma once

#include <vector>

#include "host/image/image.h"

namespace zelk {

struct CheckBox {
  enum class State { empty, ticked, crossed };

  tagRECT frame;
  State state = State::empty;
};

// The squares whose upper side is a run of `min_side` to `max_side` pixels, from the top of the page down. The
// cells of a table or of a comb for single letters are none, as their sides run on.
std::vector<CheckBox> find_check_boxes(const CImage& ink, int min_side, int max_side);

}  // namespace zelk
