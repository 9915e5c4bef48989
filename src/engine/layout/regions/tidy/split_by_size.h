// Splits a text region where the letter size jumps, as between a heading and its body.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// The lines of both parts are made anew. Afterwards the big clumps that line making set aside are with their lines.
void split_by_size(const TidyPage& page);

}  // namespace zelk
