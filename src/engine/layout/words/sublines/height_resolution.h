// Settles the heights that a line cannot tell by itself.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class BK_WORD;

void fill_missing_xheights(POLY_BASE_ILIST& regions, DLIST<BK_WORD>& page_words);

}  // namespace zelk
