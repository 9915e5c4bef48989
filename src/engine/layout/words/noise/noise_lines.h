// Removes text lines that are made of noise.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void subline_noise_removal(POLY_BASE_ILIST& text_regions, bool skip_size_test);

}  // namespace zelk
