// Many capitals are their small letters enlarged, and some lines do not show how high capitals are.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// Reads "место" for "меСто", "очередь" for "Очередь" if its first letter is as low as the others, and "Очередь" for
// "очередь" if it stands higher. Most Cyrillic capitals and many Greek ones are their small letters enlarged, and a
// line of few tall letters, or of typewriter ones, does not show how high capitals are. A "ΤΟ" goes by the word before
// it. Also reads "(ppm)" for "(PPm)" and "Qty" for "QtY".
void tell_capitals_by_height(const POLY_BASE_ILIST& regions);

}  // namespace zelk
