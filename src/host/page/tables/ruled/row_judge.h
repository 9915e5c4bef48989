// The rows within a row of ruled cells.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/cells/text_grid.h"

namespace zelk {

struct RowsInCells {
  std::span<const CELL_INFO> cells;  // without the first or last if that names all rows beside it
  std::vector<int> breaks;           // the y between each two rows
};

// Of a ruled row within its table.
struct RuledRowPlace {
  bool may_be_heading = false;
  bool is_one_of_many = false;  // so that the rules may part all rows
};

// Tells rows of text from entries that wrap. `cells` stand side by side between the same two rules, from left to right,
// and `text` is what they hold, all in page coordinates.
RowsInCells judge_rows(std::span<const CELL_INFO> cells, const Pieces& text, RuledRowPlace place);

}  // namespace zelk
