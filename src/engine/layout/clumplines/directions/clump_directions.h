// Tells the clumps of horizontal text from those of vertical text.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

// Moves the clumps, which have their bands and votes, from the grid into the list. Those of vertical text are flagged
// so, and their bands and votes then describe their columns; the smallest are flagged as having no direction.
// True if any clump is vertical.
bool find_clump_directions(const GridSetup& setup, const POLY_REGN& block, EDGES_GRID& grid, CLUMP_LIST& clumps);

// In the cells of a table, clumps that were too small to tell go with the majority of the whole table.
void vote_table_cell_clump_flag(POLY_REGN& table);

}  // namespace zelk
