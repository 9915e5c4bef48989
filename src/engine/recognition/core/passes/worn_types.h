// A typewriter strikes with the same worn types again and again. Where the "c" has all but closed, every one of them is
// a clear "o": "eduoation", "whioh", "oamp". On a carbon copy it may be an "e": "práee", "doeela".
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads one letter as another in the words that the dictionaries know only so, if the page has many of them.
void restore_worn_types(const CorePage& page);

}  // namespace zelk
