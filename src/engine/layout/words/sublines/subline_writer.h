// Writes the heights of a line into its baseboxes and clumps.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class TEXT_LINE;

void set_line_sublines(TEXT_LINE& line);
// For all lines of the regions that are not yet marked BKREG_SUBLINES_DONE, which they then are.
void apply_xheights(POLY_BASE_ILIST& regions);

}  // namespace zelk
