// Cuts clumps along the seams that VECT_CHOP has left on their outlines.
#pragma once

#include <optional>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/model_fwd.h"
#include "engine/recognition/chop/chop_proposal.h"
#include "engine/recognition/chop/vector/chop_geometry.h"

namespace zelk {

class CLASSAPI;
class TEXT_LINE;

// A seam is taken hold of at its lower end.
inline bool starts_seam(const CHOP_PT& point) { return point.dir == cut_upwards && !point.next_chop; }

// Appends plain copies of the seam's points, as CLUMP::test_chop takes them.
void copy_seam(CHOP_PT& lower_end, CHOP_PT_LIST& seam);
// Takes the points themselves off their outlines, for a cut that is made for good.
CHOP_PT_LIST take_seam(CHOP_PT& lower_end);

// Cuts the clump at `it` along its best seams for good, and leaves `it` on the last piece. The classifier may be null.
void vchop_prechop_clump(CLUMP_IT& it, CLUMP_LIST& clumps, TEXT_LINE& line, CLASSAPI* classifier, POLY_REGN& region);

// Takes the candidate's highest-valued seam off its outline, so that it is never proposed again.
std::optional<ChopProposal> vchop_chop_vec(CLUMPGRP& group);
CLUMP* vchop_chop_clump(CLUMP& clump, ChopProposal& proposal, CLUMP_IT& it, POLY_BASE& region);

}  // namespace zelk
