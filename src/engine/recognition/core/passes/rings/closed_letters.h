// A typewriter strikes with the same worn types again and again. Where the "c" has all but closed, every one of them is
// a clear "o": "eduoation", "whioh", "oamp".
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads "o" as "c" in the words that the dictionaries know only so, if the page has many of them.
void open_closed_letters(const CorePage& page);

}  // namespace zelk
