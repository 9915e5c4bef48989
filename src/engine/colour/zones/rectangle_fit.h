// Finds the rectangle that the ragged outline of a colour box stands for.
#pragma once

#include "engine/geometry/outline/vertex_polygon.h"
#include "host/image/image.h"

namespace zelk {

// Fits the sides to the long straight stretches, so that rounded corners and bumps have no say. The polygon's box when
// a side has no such stretch.
I2BOX fit_region_rectangle(const POLY_VECT& polygon);

// Moves each side, by up to four pixels, to where `colour` ends in an image of 8 or 24 bits.
I2BOX refine_zone_sides(const CImage& image, const I2BOX& rectangle, RGB8 colour);

}  // namespace zelk
