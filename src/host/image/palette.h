// Reduces a picture to at most 256 colours.
#pragma once

#include "host/image/image.h"

namespace zelk {

// An 8-bit image with a palette, not dithered. A picture of few colours keeps them exactly. Empty for an empty source.
CImage ImgTransformPalette(const CImage& source);

}  // namespace zelk
