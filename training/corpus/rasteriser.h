// Turns outlines into ink coverage.
#pragma once

#include <span>
#include <vector>

#include "training/corpus/image.h"
#include "training/corpus/typeface.h"

namespace zelk::training {

// The pixels that the contours touch. Here contours are in image coordinates.
Rect bounds_of(std::span<const Contour> contours);

// The exact coverage of each pixel of `area`, which must contain the contours.
Coverage rasterise(std::span<const Contour> contours, const Rect& area);

// Moves every edge outwards, by `amount.x` sideways and by `amount.y` up and down. For contours in ems.
void embolden(Contour& contour, Point amount);

}  // namespace zelk::training
