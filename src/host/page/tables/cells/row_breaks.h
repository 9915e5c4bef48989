// Where the rows of a table end.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/cells/text_grid.h"

namespace zelk {

bool has_figure(const PieceLine& line);

// The y of each horizontal rule within `area` that runs across most of it.
std::vector<int> row_rules_in(const tagRECT& area, std::span<const RLINE> rules);

// The y of each boundary between two rows. A line that only goes on with the cells above it begins no row.
std::vector<int> find_row_breaks(std::span<const PieceLine> lines, std::span<const int> gutters,
                                 std::span<const int> row_rules);

}  // namespace zelk
