// Joins a column of list numbers or bullets with the text on its right.
//
// Both passes flag such regions as markers, leave the text list sorted from right to left and answer the number of
// joins.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// With `split_first`, the columns are split at irregular gaps, so that each piece can find its own paragraph.
int join_number_column_regions(const TidyPage& page, bool split_first);
int join_narrow_marker_regions(const TidyPage& page);

}  // namespace zelk
