// A first estimate of a region's pitch, from the distances between the boundaries of its characters.
#pragma once

namespace zelk {

class POLY_REGN;

inline constexpr double no_periodicity = 10.0;

// Sets `pitch` and `periodicity` (smaller is more regular) of the region's BK_REGN, which must have its width range.
void estimate_region_pitch(POLY_REGN& region, bool fragmented);

}  // namespace zelk
