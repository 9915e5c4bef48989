// The rows within the cells of a ruled table.
#pragma once

#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

// Cuts those rows of a ruled table into several in which the lines of text are rows of their own, as where only the
// columns and the heading are ruled. Cells and pieces are in page coordinates.
std::vector<CELL_INFO> split_tall_cells(std::vector<CELL_INFO> cells, const Pieces& pieces);

}  // namespace zelk
