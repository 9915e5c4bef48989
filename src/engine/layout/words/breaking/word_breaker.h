// Breaks the text lines into words.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Moves the clumps from the lines into their region's list, with spaces between the words, and makes the word breaks.
void make_words(POLY_BASE_ILIST& regions);

}  // namespace zelk
