// Finds the threshold of a flattened page.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Of the pixels too pale to be ink to those that are dark enough.
double pale_share(const CImage& flattened);

// As thermal print has, and even print has not.
bool has_pale_strokes(const CImage& flattened);

// `ink_threshold` (flatten.h) for evenly printed pages, and a lighter one where that would break pale strokes.
int threshold_for(const CImage& flattened, int text_height);

}  // namespace zelk
