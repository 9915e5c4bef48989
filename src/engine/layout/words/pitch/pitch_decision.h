// Decides which text is set at a fixed pitch. Each region is measured by itself, and the doubtful ones follow the rest
// of the page.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// The first follows detect_dot_matrix and takes only the fragmented regions.
enum class PitchPass { first, main };

// Sets or clears the fixed_pitch flags of regions and lines, and leaves their pitches and cuts. `resolution` is in dots
// per inch.
void detect_fixed_pitch(PitchPass pass, POLY_BASE_ILIST& regions, int resolution);

// Writes each region's pitch, and that of its true character boxes, to the trace log.
void accumulate_pitch_histograms(POLY_BASE_ILIST& regions);

}  // namespace zelk
