// Sorts the words of a page into fonts before they are recognised.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Fills font_mgr, over the classes of the language pack, and gives every word break its font. The clumps must have
// their first choices. Some of those change case, or become slashes.
void cluster_word_fonts(const POLY_BASE_ILIST& regions);

}  // namespace zelk
