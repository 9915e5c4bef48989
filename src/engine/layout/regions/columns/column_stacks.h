// Merges the pieces of a column that stand above each other.
#pragma once

#include <span>

#include "host/base/column.h"

namespace zelk {

// Sorts the columns by their number of lines. `rules` are the boxes of horizontal ruling lines.
void merge_stacked_columns(COLUMN_LIST& columns, std::span<const I2BOX> rules, int dpi);

}  // namespace zelk
