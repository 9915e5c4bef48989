// Makes a table-like block of text that was cut into pieces whole again.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// `layers` are the columns that were found to be parts of tables; they are left sorted from left to right. Those that
// stand side by side form one table, within which the regions with level lines are joined.
void merge_in_column(const TidyPage& page, POLY_BASE_LIST& layers);

}  // namespace zelk
