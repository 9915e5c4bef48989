// Tells tables from lists, listings and texts that stand side by side.
#pragma once

#include <span>

#include "host/page/tables/columns/column_judge.h"
#include "host/page/tables/unruled/table_blocks.h"

namespace zelk {

// It has pieces in several columns, and no more than one of them strays across a gutter.
bool is_row(const PieceLine& line, std::span<const int> gutters);

bool is_table(const TableBlock& block, std::span<const int> gutters, std::span<const RLINE> rules,
              const JudgedColumns& judged);

}  // namespace zelk
