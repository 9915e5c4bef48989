// Finds the columns of the page from its text lines.
#pragma once

#include "engine/geometry/region/region_types.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Adds the columns to `page.columns`, and those that are parts of tables to `layers`. `column_mode` is the page's
// control of text columns.
void estimate_column_regions(const TidyPage& page, POLY_BASE_LIST& layers, PARSE_CONTROL column_mode);

// The height of the region's text, as the columns average it; 0 before its lines are measured.
double text_height_of(const POLY_REGN& region);

}  // namespace zelk
