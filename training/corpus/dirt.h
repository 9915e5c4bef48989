// Ink that is no character: blots, scratches and what a threshold leaves of a picture.
#pragma once

#include "training/corpus/random.h"
#include "training/corpus/typeface.h"

namespace zelk::training {

// About as large as a letter, and placed like one.
GlyphOutline random_dirt(Random& random);

}  // namespace zelk::training
