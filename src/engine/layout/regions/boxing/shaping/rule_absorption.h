// In a colour parse, makes the ruling lines in and along a graphic a part of it.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Deletes their records, and grows the polygon over those that lie just outside. Rules within text stay.
void absorb_graphic_rule_lines(const TidyPage& page);

}  // namespace zelk
