// Gives each clump a direction from the spacing of its nearest neighbours, and revises it by theirs.
#pragma once

#include "engine/layout/clumplines/directions/direction_links.h"

namespace zelk {

// Some clumps may stay undecided. In a small table cell all end up alike. Where two stacked pieces turn out to be one
// character, the lower one's box grows over both.
void run_direction_tests(DirectionRecords records, bool small_cell);

}  // namespace zelk
