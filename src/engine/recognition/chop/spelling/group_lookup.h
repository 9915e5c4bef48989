// Keeps the candidates of a run of clumps in step with cuts, and finds the choices that begin a text.
#pragma once

#include <string_view>

#include "engine/model/clump/lattice_choices.h"

namespace zelk {

// Brings the clump counts of the candidates that start in the run up to date after cuts or removals.
inline void recount_groups(CLUMP* first, const CLUMP* end) {
  for (CLUMP& clump : ClumpRun(first, end)) {
    for (CLUMPGRP& group : clump.groups) group.clump_count = group.clumps().count();
  }
}

// How much of the text the choice spells, if it is a reading of the ink and not itself a guess from the text.
inline int matched_length(const CLASS_CH& choice, std::u16string_view text) {
  return is_proposal(choice) || choice.flag(CLASS_CH_FLAGS::duplicate) ? 0 : choice.match_str(text);
}

}  // namespace zelk
