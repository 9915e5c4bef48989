// Decides which text is set at a fixed pitch.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void detect_fixed_pitch(bool first_pass, POLY_BASE_ILIST& regions, int resolution);

// Gathers the figures for a debug display.
void accumulate_pitch_histograms(POLY_BASE_ILIST& regions);

}  // namespace zelk
