// Keeps text regions clear of their neighbours, and hands the small ones that belong to a graphic over to it.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// True when a graphic took in text; such a graphic is marked `absorbed_others`.
bool boxize_regions_trimtext(const TidyPage& page);

}  // namespace zelk
