// A page prints most of its words again and again, and wear seldom spoils the same letter twice. So a worn word is told
// by its better prints: beside "Total" and "Rounding", "Iotal" and "Pounding" are no words of their own.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Gives doubtful letters of the words finally chosen as the same word has them elsewhere on the page.
void mend_by_recurring_words(const POLY_BASE_ILIST& regions);

}  // namespace zelk
