// Marks runs of equal, evenly spaced small shapes: dot leaders, dashed rules, rows of short bars.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

class MANWIN;
class PIXELS;

// Test the five clumps around this one and mark them as a repeat; with enough repeats around, mark them all as a run.
// The members of a run along a row also get a common band.
void find_row_repeats(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump);
void find_column_repeats(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump);

// Both, for every clump. The image is for the debug picture and may be null.
void find_bucket_repeats(const PIXELS* image, EDGES_GRID& grid);

// Upright sides, and no large hole.
bool is_solid_bar(const CLUMP& clump);

}  // namespace zelk
