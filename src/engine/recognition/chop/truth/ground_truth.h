// Tools for measuring the engine, which take the boxes in pxy_grid as the truth.
#pragma once

#include <optional>

#include "engine/recognition/chop/chop_proposal.h"
#include "engine/recognition/classifier_callbacks.h"

namespace zelk {

struct boxstruct;

struct BoxCut {
  ChopProposal proposal;
  bool box_is_second = false;  // the box's ink makes the second piece, not the first
};

// The cut along an edge of `first` that parts its ink from the rest of the candidate. Either box may be null.
std::optional<BoxCut> chop_group_to_box(const boxstruct* first, const boxstruct* next, const CLUMPGRP& group,
                                        const PIXELS& image, int pitch);
// The chopper that cuts at the leftmost true box.
std::optional<ChopProposal> pchop_chop_group(CLUMPGRP& group, const PIXELS& image, int pitch);

enum class BoxMatch { none, within, exact };

// An exact match also marks the candidate as best_path. The box may be null.
BoxMatch check_at_box(CLUMPGRP& group, const boxstruct* box);
// Adds the box's character for an exact match, a split for a part of it, and otherwise a reject.
void classify_at_box(CLUMPGRP& group, const boxstruct* box, CLASS_CH_LIST& choices);

// The classifier that answers with the true character of a candidate.
CLASSIFIER_NAME pclass_init(const ClassifierSetup& setup);
void pclass_classify_pixels(const Glyph& glyph, CLASS_CH_LIST& answers);
void pclass_end_recog();

// Moves specks into or out of the candidates that match their true boxes, whichever then reads better as the truth.
// The specks that are left over get a candidate whose truth is a reject.
void refine_noise(POLY_REGN& region);

}  // namespace zelk
