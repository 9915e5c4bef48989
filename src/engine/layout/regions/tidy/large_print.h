// Parts large print from the small lines beside it.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// For text regions whose clumps are still loose. Words several times as high as the text, with more than one line of it
// beside them, become regions of their own.
void part_large_print(POLY_BASE_ILIST& text);

}  // namespace zelk
