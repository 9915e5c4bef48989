// Finds the clusters that are set in a fixed-pitch font. There the centres of neighbouring letters are always the same
// distance apart, whether the letters are narrow or wide.
#pragma once

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// Sets the digit pitch and the letter pitch of one cluster, or of all for `no_cluster`.
void test_fixed_pitch(PageAnalysis& analysis, int cluster = no_cluster);

}  // namespace zelk::style
