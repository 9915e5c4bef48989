// Finds the lines of lettering on a much reduced bilevel page.
#pragma once

#include <vector>

#include "host/image/image.h"

namespace zelk {

// The boxes of the rows of marks, from left to right by where they start.
std::vector<tagRECT> DecompForTitle(const CImage& reduced);

}  // namespace zelk
