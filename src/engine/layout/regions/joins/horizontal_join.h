// Joins text regions that stand side by side but are one block: a line broken at a wide gap, a label and its value.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// First lets the regions adopt their underlines, bullets and numbers. On a page of a single column, gaps and aligned
// edges do not keep regions apart. Answers the number of joins; the text list is left in no particular order.
int join_horizontally(const TidyPage& page, bool single_column);

}  // namespace zelk
