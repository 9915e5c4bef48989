// Commits trial chops and joins, and copies runs of clumps to experiment on. The trials themselves are members of
// CLUMP.
#pragma once

#include <memory>
#include <span>

#include "engine/model/clump/candidate.h"

namespace zelk {

// Merges the clumps of a candidate from CLUMP::test_join into its start clump, at which `it` stands and stays. The
// candidate becomes that clump's only one.
CLUMPGRP* make_join_permanent(std::unique_ptr<CLUMPGRP> group, CLUMP_IT& it);

// Replaces the clump at `it` by the pieces of CLUMP::test_chop, and leaves `it` on the first of them and the scratch
// lists empty. `region` is null when the destination is itself a scratch list.
void make_chop_permanent(CLUMP_LIST& scratch_clumps, POLY_BASE_LIST& scratch_outlines, CLUMP_IT& it,
                         POLY_BASE_LIST& region_outlines, POLY_REGN* region);

// Appends deep copies of `first` to `last`, both included, with the candidates that end among them.
void copy_clump_range(CLUMP* first, CLUMP* last, CLUMP_LIST& to, POLY_BASE_LIST& outlines);

// Appends copies of `first` up to `end`, and of `end` itself, that share the outlines but lack `leave_out` and, in the
// first `count` clumps, those of at most `min_area`. Candidates that lost ink lose their choices.
void nr_clump_range(CLUMP* first, int count, CLUMP* end, int min_area, const POLY_BASE* leave_out, CLUMP_LIST& to);

// Moves the clumps whose centres lie inside the outline, and leaves null in their places.
void move_clumps_inside(const POLY_BASE& outline, std::span<CLUMP*> clumps, CLUMP_LIST& to);

// Check the links between chop points and report faults, but only while the trace log is on.
void assert_mutual_chops(const POLY_STEP& outline);
void assert_mutuals(const CLUMP& clump);

}  // namespace zelk
