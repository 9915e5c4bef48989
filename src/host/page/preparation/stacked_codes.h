// Finds codes of several rows of bars, one above the other.
#pragma once

#include <vector>

#include "host/image/image.h"

namespace zelk {

struct StackedCode {
  tagRECT box;
  CImage area;  // bilevel, as large as the box: a code may lean
};

// Those in a bilevel image, whichever way up.
std::vector<StackedCode> find_stacked_codes(const CImage& ink);

}  // namespace zelk
