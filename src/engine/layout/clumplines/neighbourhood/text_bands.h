// The band of a clump is the rows of the text line that it lies in. A letter's own rows will do; a dot, a comma or a
// fragment has its band read from the ink around it.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

inline int band_height(const CLUMP& clump) { return clump.band_bottom - clump.band_top; }
inline bool has_band(const CLUMP& clump) { return clump.band_top != clump.band_bottom; }
inline I2BOX band_box(const CLUMP& clump) {
  return {clump.box.left, clump.band_top, clump.box.right, clump.band_bottom};
}

// Needs the grid's coverage. The band also goes into the cap and descender lines, which the grid clears on release.
// A clump in no band gets equal rows and votes of -1.
void find_clump_band(EDGES_GRID& grid, CLUMP& clump);

// For every clump that has not been measured since it was placed. Stops early on a cancel.
void find_bands(EDGES_GRID& grid);

}  // namespace zelk
