// Filling many outlines at once: draw their contours into a clear 1-bit image, then fill it.
#pragma once

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// Every chain-code outline of the tree, at its page position less the origin.
void put_contour_tree(const POLY_BASE& root, I2COORD origin, PIXELS& image);
// Those whose mark is set, or those whose mark is not, at their page positions.
void put_marked_contours(const POLY_BASE_LIST& nodes, POLY_FLAGS mark, bool is_set, PIXELS& image);
// Each pixel becomes the parity of the contour pixels at and left of it.
void fill_contour_image(PIXELS& image);

}  // namespace zelk
