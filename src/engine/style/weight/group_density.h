// Finds bold letters by comparing each with the other letters of its character and its style group: a bold "e" has more
// ink than the regular ones around it. Its limits hold at 300 dpi only.
#pragma once

#include "engine/style/weight/bold_pass_state.h"

namespace zelk::style {

// Marks single letters, and fills the state's density counts.
void measure_group_density(BoldPassState& state);

// The percentage of a letter's box that is taken by the shapes crossing its middle, which leaves out what its
// neighbours put into the box.
int contour_share(const GalleyLetter& letter, const CImage& image);

// Two other measures of weight, which the pass does not use.

// Rescales the ink shares of a list by the mean box of its letters that overlap a neighbour.
void rescale_ink_shares(const LetterList& list, PageAnalysis& analysis);
// In each style group of 500 letters or more, marks as bold the letters with much ink for the length of their outline.
// Answers the numbers of those groups.
std::vector<int> statistical_stroke_test(PageAnalysis& analysis);

}  // namespace zelk::style
