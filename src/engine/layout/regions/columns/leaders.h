// Dots that lead from an entry to its price or page number, as in a bill of fare or a table of contents.
#pragma once

#include <vector>

#include "engine/layout/regions/columns/segments.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// The boxes of the page's leaders, unless only few rows have more than one: what these lead to stands in the same list.
std::vector<I2BOX> leaders_of_lists_side_by_side(const TidyPage& page);

// Stretches the word before each leader over what the leader leads to. The entries and the prices of a list would be
// columns of their own otherwise, and those of two lists side by side would make one table, read from row to row.
void bridge_leaders(ColumnSegments& segments, const std::vector<I2BOX>& leaders, double skew);

}  // namespace zelk
