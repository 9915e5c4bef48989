// Searches for the best way to cut a clump into characters.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// True when it cut the clump, which is one of the region's. `at` then stands on one of the pieces.
bool chop_by_state_search(CLUMP_IT& at, POLY_REGN& region);

// Shifts the sublines onto the baseline of the piece's text line.
void rebaseline_piece(CLUMP& piece);

}  // namespace zelk
