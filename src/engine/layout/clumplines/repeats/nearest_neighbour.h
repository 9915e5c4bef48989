// Finds the next clump along a row or a column.
#pragma once

#include "engine/layout/axis.h"
#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

// Where the centre of a neighbour may lie: strictly between `from` and `to` along the axis, in either direction, and
// from `low` to `high` across it.
struct NeighbourSearch {
  RunAxis axis = RunAxis::row;
  int from = 0;
  int to = 0;
  int low = 0;
  int high = 0;
  bool must_overlap = true;  // with the clump, across the axis
};

// The one nearest `from`, other than `clump`; null if there is none.
CLUMP* find_neighbour(EDGES_GRID& grid, const CLUMP& clump, const NeighbourSearch& search);

// A dot in no band that stands on the baseline between two like letters takes the band of the right one.
void adopt_neighbour_band(EDGES_GRID& grid, CLUMP& dot);

}  // namespace zelk
