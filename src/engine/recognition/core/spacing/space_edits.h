// Inserts and removes spaces, and measures gaps.
#pragma once

#include "engine/model/clump/clump_flags.h"
#include "engine/model/model_fwd.h"

namespace zelk {

class POLY_REGN;

// Answers the space between the two candidates of the word, made if there is none; the word's break is split there.
// Candidates that reach across it move to `parked`.
CLUMP* insert_new_space(CLUMP_SPACE space, WORDGRP& word, CLUMPGRP& left, CLUMPGRP& right, POLY_REGN& region,
                        CLUMPGRP_LIST& parked);
void thin_existing_space(CLUMP_SPACE space, CLUMP& space_clump);

// Along the slant when both fonts are italic, else between the boxes.
int italic_or_normal_gap(const CLUMPGRP& left, int left_font, const CLUMPGRP& right, int right_font);

}  // namespace zelk
