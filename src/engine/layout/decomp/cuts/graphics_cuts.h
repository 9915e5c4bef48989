// Parts graphics that the spreading of non-text has joined across a wide empty band.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

// Clears `clear_bits` in the bands of each region that hold next to none of the `kinds`, so that the region falls apart
// when it is traced again. The regions are as outline_map_cells_to_regions gives them.
void decolumn_regions(const POLY_BASE_LIST& regions, CellMap& map, Cell kinds, Cell clear_bits);

}  // namespace zelk
