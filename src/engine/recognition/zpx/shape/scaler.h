// Resizes characters by area coverage. The more ink a character has, the more of a pixel must be covered to make it
// black, so bold and light type come out more alike.
#pragma once

#include "engine/recognition/zpx/shape/bitmap.h"

namespace zelk {

// Fills `target`, which has its size already, with 0 and 1. False, and the target untouched, when the source is white.
bool zpx_scale_bitmap(const ZPX_BITMAP& source, ZPX_BITMAP& target);

// Trims from `large` the margins that did not survive in its reduced copy.
void zpx_clear_white_borders(ZPX_BITMAP& large, const ZPX_BITMAP& reduced);

}  // namespace zelk
