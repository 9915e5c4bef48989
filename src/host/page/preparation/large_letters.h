// Finds grey or coloured headline letters whose strokes are so broad that they would be taken for tinted ground.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Makes them black. `text_height` is a rough idea of the body text's, in pixels.
void darken_large_letters(CImage& grey, int text_height);

}  // namespace zelk
