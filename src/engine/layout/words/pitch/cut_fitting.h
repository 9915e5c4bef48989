// Fits the cuts between the character cells to the lines of a region.
#pragma once

namespace zelk {

class POLY_REGN;

struct PitchFit {
  int on_pitch_steps = 0;  // Spaces of just one or two cells.
  int segments = 0;
};

// Tries the whole pitches around the `pitch` of the region's BK_REGN and replaces each line's cuts by those of the
// best. Refines `pitch`, and sets short_step_ratio and fit_agreement. The lines must have their profiles.
PitchFit fit_pitch_cuts(POLY_REGN& region);

}  // namespace zelk
