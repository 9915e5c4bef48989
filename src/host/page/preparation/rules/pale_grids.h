// Finds tables whose rules are printed pale.
#pragma once

#include "host/image/image.h"

namespace zelk {

// The lines of grids that are faint enough to break at a threshold, but whose crossings are not. `depths` tells how
// dark each pixel is against the paper, and `deepest` the darkest near it. Ink has at least `min_depth`, but where
// nothing near reaches `faintest` it will be cleared. Bilevel, and empty when there is no such grid.
// A grid whose lines do not reach `faintest` is cleared from `depths`, lest it last beside text.
CImage take_pale_grids(CImage& depths, const CImage& deepest, int text_height, int min_depth, int faintest);

}  // namespace zelk
