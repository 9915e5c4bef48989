// Keeps a page that is filled with a checkerboard or a like pattern from costing a record for every other pixel.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Blurs a bilevel or grey page that has millions of runs, more than any print has, into the greys that they stand for.
void melt_fine_patterns(CImage& page);

}  // namespace zelk
