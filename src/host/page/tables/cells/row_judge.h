// The rows within the rows of ruled cells.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/cells/text_grid.h"

namespace zelk {

// Cells that stand side by side between the same two rules, from left to right, and what they hold, all in page
// coordinates.
struct RuledRow {
  std::vector<CELL_INFO> cells;
  Pieces text;
};

struct RowsInCells {
  std::span<const CELL_INFO> cells;  // without the first or last if that names all rows beside it
  std::vector<int> breaks;           // the y between each two rows
};

// Lines of text between two rules, in a table without rules between its columns.
RuledRow ruled_row_of(std::span<const PieceLine> lines, std::span<const int> gutters);

// Tells rows of text from entries that wrap, in each of a table's ruled rows. They come from the top down, and the
// first may hold the headings.
std::vector<RowsInCells> judge_rows(std::span<const RuledRow> rows, bool may_begin_with_headings);

}  // namespace zelk
