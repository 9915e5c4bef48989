// Finds bold letters by comparing each with the other letters of its character and its style group: a bold "e" has more
// ink than the regular ones around it. Its limits hold at 300 dpi only.
#pragma once

#include "engine/style/weight/bold_pass_state.h"

namespace zelk::style {

// Marks single letters, and fills the state's density counts.
void measure_group_density(BoldPassState& state);

// Within its word, by more than a pixel, as kerned and italic letters do.
bool overlaps_a_neighbour(std::span<const GalleyLetter> letters, int i);

// The percentage of a letter's box that is taken by the shapes crossing its middle, which leaves out what its
// neighbours put into the box.
int contour_share(const GalleyLetter& letter, const CImage& image);

}  // namespace zelk::style
