// Tests of the line cutter that judge an outline as a whole.
#pragma once

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// A bar that carries upward teeth, as an Arabic word does.
bool is_short_dash_outline(const POLY_STEP& outline, int dpi);

}  // namespace zelk
