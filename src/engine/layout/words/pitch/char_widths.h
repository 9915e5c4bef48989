// Bounds the width of a region's character cells, for all that looks for a pitch.
#pragma once

namespace zelk {

class POLY_REGN;

// Sets min_char_width, max_char_width and the repeat measures of the region's BK_REGN, and rebuilds the profiles of its
// lines. `resolution` is in dots per inch.
void estimate_char_width_range(POLY_REGN& region, int resolution);

}  // namespace zelk
