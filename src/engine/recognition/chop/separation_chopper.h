// The chopper that parts a clump between its outlines, without cutting any.
#pragma once

#include <optional>

#include "engine/model/clump/clump.h"
#include "engine/recognition/chop/chop_proposal.h"

namespace zelk {

// The widest gap between the candidate's outlines, along an italic slant or else upright. Sets or clears its flag
// `separable`.
std::optional<ChopProposal> sep_chop_group(CLUMPGRP& group);

// Carries the proposal out on the clump at `it`, as CLUMP::chop does. Null if all outlines lie on one side.
CLUMP* sep_chop_clump(CLUMP& clump, ChopProposal& proposal, CLUMP_IT& it, POLY_BASE& region);

// The same as a trial on copies; see CLUMP::test_chop.
ChopPieces test_sep_chop_clump(CLUMP& clump, const ChopProposal& proposal, CLUMP_LIST& scratch_clumps,
                               POLY_BASE_LIST& scratch_outlines);

// Whether the candidate is separable. It is measured only until the choppers have been at it.
bool test_for_sep_chop(CLUMPGRP& group);

}  // namespace zelk
