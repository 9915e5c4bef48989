// Tells a box of one colour from a gradient that the palette has made one colour.
#pragma once

#include "host/image/image.h"

namespace zelk {

// False when most of the area's pixels of that index lie in thin flat bands, one under the other, of the 24-bit image.
// The area must lie in both images.
bool colour_transition_test(const CImage& indexes, const CImage& colours, const tagRECT& area, int index);

}  // namespace zelk
