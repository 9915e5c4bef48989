// Removes text lines that are made of noise.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/base/threshold.h"

namespace zelk {

// No text has a smaller x-height, in pixels.
inline DOUBLE_THRESHOLD noise_min_xheight{"noise_min_xheight", 5.0};
// A dash is at least this many times as wide as high.
inline DOUBLE_THRESHOLD noise_dash_aspect{"noise_dash_aspect", 3.0, {0.1, 100}};

enum class NoiseLines { small_or_empty, empty };

// Deletes the lines that are empty or whose sublines are too close together, and then the regions that have no lines.
void subline_noise_removal(POLY_BASE_ILIST& text_regions, NoiseLines which);

}  // namespace zelk
