// Keeps clumps of unusual height from starting text lines.
#pragma once

namespace zelk {

class POLY_REGN;

// Measures the region's typical height, small limit and start x, and moves the clumps that are much smaller or larger
// than typical to the lists of its BK_REGN, which is made if there is none.
void filter_clumps(POLY_REGN& region);

}  // namespace zelk
