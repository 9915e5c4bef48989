// Where a character stands on a stroke, its foot may show as a hump on the lower edge.
#pragma once

#include "engine/layout/rules/cutter/level_edge.h"

namespace zelk {

// Cuts the largest hump below each gap of the upper edge out of the lower edge, so that it stays with the character.
void cut_humps(const LevelEdge& lower, const LevelEdge& upper);

}  // namespace zelk
