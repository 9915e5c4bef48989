// Fills single outlines: draw their contours into a clear part of a 1-bit image, then fill that part.
#pragma once

#include "host/base/box.h"

namespace zelk {

class PIXELS;
class POLY_BASE;

// Every chain-code outline of the subtree, at its page position.
void put_outline_tree_contours(const POLY_BASE& node, PIXELS& image);
// Each pixel of the rectangle becomes the parity of the contour pixels at and left of it. Pixels that share a byte with
// its sides but lie outside it may be cleared. Clipped to the image.
void parity_fill_rect(PIXELS& image, const tagRECT& rect);

}  // namespace zelk
