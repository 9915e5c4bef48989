// Splits the text regions that cross a gutter.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

void split_by_columns(const TidyPage& page);

// True unless two of the columns lie side by side.
bool determine_single_column(const POLY_BASE_LIST& columns);

}  // namespace zelk
