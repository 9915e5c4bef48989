// Mends a character whose thin strokes have broken in printing or scanning.
#pragma once

#include "host/image/image.h"

namespace zelk::pcc {

// Draws a short bridge from each piece of ink to the nearest other piece, if no more than `widest_gap` white pixels
// lie between them. False when there was nothing to bridge; otherwise fewer pieces are left.
bool join_broken_strokes(CImage& glyph, int widest_gap);

}  // namespace zelk::pcc
