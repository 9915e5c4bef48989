// A first x-height and kerning gap for regions whose baselines are not fitted yet.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

// Makes the baseboxes, and leaves the lines without height words. The classifier may be null.
void preliminary_xheight_kerngap(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, ParseFlags flags);

}  // namespace zelk
