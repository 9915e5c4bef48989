// Gives each object of the selector the colour of its ink, or drops it to the background.
#pragma once

#include <span>

#include "engine/colour/mrc/foreground/objects.h"

namespace zelk {

// `depth` is the selector's stroke depth image. `picture` is the page, grey or colour, and is stretched over it.
void classify_fg_objects(std::span<FgObject> objects, const CImage& depth, const CImage& picture);

}  // namespace zelk
