// Makes regions of what the lines of one outline enclose.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

// `walk` stands on the outline that the results came from, and stays there. The regions go in front of it, and take
// what lies inside them from the results and from the outline's siblings. Answers the table or the lone frame; null
// when there are no cells, or only loose ones. A table body is closed at the top, where its header was.
POLY_REGN* make_cell_regions(const LineSearch& search, POLY_BASE_IT& walk, bool is_table_body, RemovalResults& results);

}  // namespace zelk
