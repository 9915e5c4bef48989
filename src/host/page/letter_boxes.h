#pragma once

#include <vector>

#include "host/base/box.h"

namespace zelk {

// A row of boxes in which a form wants one letter each: their insides, from left to right.
using LetterBoxes = std::vector<tagRECT>;

}  // namespace zelk
