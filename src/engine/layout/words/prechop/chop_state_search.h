// Splits a clump of touching characters by a best-first search over the ways of cutting them off its right end.
#pragma once

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// The clump at `at` must have a scored candidate. True if it was replaced by its pieces, which are classified and
// scored; `at` then stands on the first of them.
bool chop_by_state_search(CLUMP_IT& at, POLY_REGN& region);

// Whether a seam starts at the point and stays between the two columns, both included.
bool starts_seam_within(const CHOP_PT& lower_end, int left, int right);

// Shifts the sublines of a piece onto the baseline of its text line, if it has one.
void rebaseline_piece(CLUMP& piece);

}  // namespace zelk
