// Puts the pieces of each column together, marks the parts of tables and drops what is too weak to be a column.
#pragma once

#include <span>

#include "host/base/column.h"

namespace zelk {

// Leaves the result in `main` and the other two lists empty. `rules` are the boxes of horizontal ruling lines. Unless
// two columns stand side by side, only the parts of tables remain.
void merge_columns(COLUMN_LIST& aligned, COLUMN_LIST& floating, COLUMN_LIST& main, std::span<const I2BOX> rules,
                   int dpi);

}  // namespace zelk
