// Two further measures of the weight of single letters, which the pass does not use.
#pragma once

#include <vector>

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// Rescales the ink shares of a list by the mean box of its letters that overlap a neighbour.
void rescale_ink_shares(const LetterList& list, PageAnalysis& analysis);
// In each style group of 500 letters or more, marks as bold the letters with much ink for the length of their outline.
// Answers the numbers of those groups. For callers of the library.
std::vector<int> statistical_stroke_test(PageAnalysis& analysis);

}  // namespace zelk::style
