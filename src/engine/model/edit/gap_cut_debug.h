// Debug pictures of CLUMP::chop_outline_with_gap.
#pragma once

#include <string_view>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Draws the pieces on both sides of a cut that starts in the area of interest, while "_chopwithgap_show" is on.
void debug_gap_cut(std::string_view stage, const POLY_BASE_LIST& right, const POLY_BASE_LIST& left, I2COORD start,
                   I2COORD vector);

}  // namespace zelk
