// Commas, apostrophes and other marks of small print, whose tails are paler than any letter.
#pragma once

#include "host/image/image.h"

namespace zelk {

// Gives such marks the pale ink that `threshold` cut off: else "1,25" becomes "1.25". `ink` is what it left of
// `flattened`, which has text of the usual height.
void complete_small_marks(CImage& ink, const CImage& flattened, int threshold);

}  // namespace zelk
