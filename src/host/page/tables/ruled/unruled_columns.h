// The columns of a ruled table that has rules between its rows only.
#pragma once

#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

// A table may rule the columns of its heading, or of every other row, and leave those of the rest to white gaps. Cuts
// the cells that run across such columns. Cells and pieces are in page coordinates.
std::vector<CELL_INFO> cut_unruled_columns(std::vector<CELL_INFO> cells, const Pieces& pieces);

}  // namespace zelk
