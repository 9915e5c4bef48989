// Revises the directions of a block's clumps by what lies farther around them.
#pragma once

#include "engine/layout/clumplines/directions/direction_links.h"
#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

// Afterwards every clump has a direction. The grid holds the clumps of the records, and no others.
void refine_directions(DirectionRecords records, EDGES_GRID& grid, bool small_cell);

// Gives the direction to all clumps in about a third of an inch to the right of the point.
void mark_window_direction(EDGES_GRID& grid, I2COORD point, CLUMP_DIR direction);

}  // namespace zelk
