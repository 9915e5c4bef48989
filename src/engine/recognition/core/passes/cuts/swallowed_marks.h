// A hyphen that touches the letter beside it is mostly read as part of that letter, and the dictionaries are content:
// "co-ordination" would be read as "coordination", and the Czech "je-li" as "jeli".
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Gives the letters of the chosen words back the hyphens that stick out of them, an "L" its apostrophe, and an "F" its
// full stop.
void free_swallowed_marks(const CorePage& page);

}  // namespace zelk
