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

// Two amounts above each other, each with something beside it, are two rows. Text that merely wraps is not.
bool holds_several_rows(std::span<const PieceLine> lines, std::span<const int> gutters);

// White headings on a dark bar have no rule under them once the bar is lightened, and those on a grey one may have none
// at all. Headings of two lines seldom have two in every column, and are set closer in one weight.
bool begins_with_unruled_heading(std::span<const PieceLine> lines, std::span<const int> gutters);

}  // namespace zelk
