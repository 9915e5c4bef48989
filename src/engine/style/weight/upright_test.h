// Tells upright letters by their outline: an upright stem is a long straight edge, a slanted one a staircase. The test
// only ever speaks against an italic.
#pragma once

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// Picks the letters whose characters have stems.
void mark_italic_candidates(PageAnalysis& analysis);
// Marks each of them upright or as looking italic.
void test_letter_uprightness(PageAnalysis& analysis);

}  // namespace zelk::style
