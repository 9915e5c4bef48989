// A small copy of a page, to search it for codes.
#pragma once

#include "host/image/image.h"

namespace zelk {

// The step that leaves about a thousand pixels along the longer side.
int sampling_step(ImageSize size);

// Every so many pixels of every so many rows, in 8 bits. That is quick, and tells codes from text as well as averages
// do. `page` is bilevel or has 8 bits.
CImage sampled(const CImage& page, int step);

}  // namespace zelk
