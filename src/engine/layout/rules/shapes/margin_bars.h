// The upright bars that mark a quotation, a warning or a changed paragraph at its side.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Deletes them. The line search takes only those that are long and thin for rules, and misses thick ones of up to ten
// lines. They would be read as I or a stroke at the start of a line. A letter stands on the baseline; a bar reaches
// beyond its line on both sides.
void drop_margin_bars(POLY_BASE_LIST& outlines, int dpi);

}  // namespace zelk
