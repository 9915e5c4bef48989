// Bilevel images that the engine asks for after the page was prepared. Nothing is turned, straightened or wiped.
#pragma once

#include "host/image/image.h"

namespace zelk {

// The ink of a picture of any depth, at its size and resolution. Light text on a dark panel becomes ink too.
CImage ImgConvert2BW_1(const CImage& picture);

// A bilevel image at two or three times its resolution, with the steps in its edges rounded off. Empty when it would
// be too large for an image.
CImage ImgDoubling(const CImage& bilevel);
CImage ImgTripling(const CImage& bilevel);

}  // namespace zelk
