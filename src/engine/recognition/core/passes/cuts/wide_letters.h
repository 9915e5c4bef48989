// Where "rr" touches, the classifiers are sure of an "n", and where "rn" does, of an "m". No dictionary tells that a
// name or an address has been misread, and without its full stop or its "s" a word is still a word. But the false
// letter is wider than the others of its kind in the same font.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads such letters of the chosen words as the two characters that they are: "garry@" for "gany@", "Modern" for
// "Modem", and "seat." for "seat".
void part_wide_letters(const CorePage& page);

}  // namespace zelk
