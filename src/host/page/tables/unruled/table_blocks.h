// Where on a page pieces of text line up as a table does.
#pragma once

#include <vector>

#include "host/page/tables/cells/text_grid.h"
#include "host/page/tables/columns/column_judge.h"

namespace zelk {

// The lines of a table, from the top down.
using TableBlock = std::vector<PieceLine>;

// Paragraphs side by side, a list that goes on in a further column and a code listing line up too, and are left out.
std::vector<TableBlock> find_table_blocks(const Pieces& pieces, std::span<const RLINE> rules,
                                          const JudgedColumns& judged = {});

tagRECT bounds_of(const TableBlock& block);

}  // namespace zelk
