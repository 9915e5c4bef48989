// What several MRC steps do with a bilevel mask.
#pragma once

#include "host/image/image.h"

namespace zelk {

inline CImage blank_mask_like(const CImage& image) { return CImage(image.size(), image.resolution(), 1); }

// Clears the pixels that are set in `unwanted`, which has the same size.
void erase_from_mask(CImage& mask, CImage unwanted);

// Gives each pixel of a grey or colour picture that is clear in `known` the mean of its known neighbours, or mid grey
// when it has none. A filled pixel counts as known, so colours run on into what no mask will show, where an edge would
// only cost bytes.
void bleed_into_unknown(CImage& picture, CImage known);

}  // namespace zelk
