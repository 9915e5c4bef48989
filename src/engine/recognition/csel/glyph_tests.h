// Looks at a segment's pixels to settle two confusions that its zones are too coarse for.
#pragma once

#include "engine/recognition/csel/segment.h"

namespace zelk::csel {

// True when the stroke cannot be a "1": it has no flag or foot that reaches out to its left.
bool cs_one_test(const segment_struct& segment);

// True when a round glyph has the square left corners of a "D".
bool cs_d_test(const segment_struct& segment);

}  // namespace zelk::csel
