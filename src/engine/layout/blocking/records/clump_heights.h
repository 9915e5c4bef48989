// What the steps of blocking agree on about the height of a clump.
#pragma once

#include "engine/model/clump/clump.h"

namespace zelk {

// Anything higher is no glyph, however large the print.
inline constexpr int max_glyph_inches = 2;

inline int band_height(const CLUMP& clump) { return clump.band_bottom - clump.band_top; }

}  // namespace zelk
