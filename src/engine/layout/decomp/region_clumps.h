// Hands a region the clumps of its block that lie inside it.
#pragma once

#include <optional>

#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// Moves the clumps whose centres lie in the region, and their outlines, into it; sets its inverse flag, and sets and
// answers its text tally. Unless told to `keep` it, a region with nothing but specks is refused: the answer is then
// empty and the clumps are back at the front of `clumps`.
std::optional<int> find_clumps_in_block(CLUMP_LIST& clumps, POLY_REGN& region, bool keep);

// Gives the clumps of a text region the region's direction of writing.
void align_clump_orientation(POLY_REGN& region);

}  // namespace zelk
