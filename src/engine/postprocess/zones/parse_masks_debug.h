// Shows the images that the parse works on.
#pragma once

#include "engine/postprocess/zones/parse_masks.h"
#include "host/base/threshold.h"

namespace zelk {

inline INT_THRESHOLD zconv_debug_displaytempimage{"zconv_debug_displaytempimage", 0};  // draws a debug picture

void show_parse_masks(CImage& image, ParseMask& mask);

}  // namespace zelk
