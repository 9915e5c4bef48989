// Where the dot of an "i" has run into its stem, an "i", an "l" and an "I" are the same stroke. But in many faces the
// capitals are lower than the other tall letters, and that tells them apart.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads "If" for "if" and "Ian" for "lan" where the stroke is as low as the capitals of its font.
void restore_low_capitals(const CorePage& page);

// Reads "место" for "меСто", "очередь" for "Очередь" if its first letter is as low as the others, and "Очередь" for
// "очередь" if it stands higher. Most Cyrillic capitals and many Greek ones are their small letters enlarged, and a
// line of few tall letters, or of typewriter ones, does not show how high capitals are. A "ΤΟ" goes by the word before
// it. Also reads "(ppm)" for "(PPm)".
void tell_capitals_by_height(const POLY_BASE_ILIST& regions);

}  // namespace zelk
