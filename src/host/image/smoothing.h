// Smooths grey and colour pictures without a palette.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Each pixel becomes a mean over a square of side `window`. A neighbour weighs less the further away it is, by
// `space_sigma` in pixels, and the more its colour differs, by `level_sigma` in levels; so grain goes and edges stay.
void Bilateral(CImage& image, int window, double space_sigma, double level_sigma);

// With a `level_sigma` far above 255 no edge is spared.
inline void Gauss(CImage& image, int window, double space_sigma, double level_sigma) {
  Bilateral(image, window, space_sigma, level_sigma);
}

}  // namespace zelk
