// The neighbours of a clump vote on whether it lies on a horizontal line of text: positive for, negative against.
// A debug window, where one is given, shows how each neighbour voted.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

class MANWIN;

// Sets hline_vote by how well the clumps beside it line up with it, and band_quarter.
void vote_hline(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump);

// Sets line_vote by the sizes around it and the clear strips above and below, band_quarter, and the flags that tell
// of lines above and below.
void vote_textline(EDGES_GRID& grid, MANWIN* debug, CLUMP& clump);

// Both votes for all clumps, whose bands must be known. A decisive hline_vote becomes the line_vote too.
void vote_lines(EDGES_GRID& grid);

// Where a neighbour counts as lying: at its centre, or at its nearer edge if only that is within the window.
int representative_x(const I2BOX& neighbour, const I2BOX& window);

}  // namespace zelk
