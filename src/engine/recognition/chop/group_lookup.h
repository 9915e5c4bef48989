// Finds the candidate characters of a run of clumps, and the choices that begin a text.
#pragma once

#include <algorithm>
#include <string_view>

#include "engine/model/clump/candidate.h"

namespace zelk {

// The one from `first` up to `end`, or null.
inline CLUMPGRP* group_between(CLUMP& first, const CLUMP* end) {
  return std::ranges::find(first.groups, end, &CLUMPGRP::end).get();
}

// Brings the clump counts of those that start in the run up to date after cuts or removals.
inline void recount_groups(CLUMP* first, const CLUMP* end) {
  for (CLUMP& clump : ClumpRun(first, end)) {
    for (CLUMPGRP& group : clump.groups) group.clump_count = group.clumps().count();
  }
}

// How much of the text the choice spells, if it is a reading of the ink and not itself a guess from the text.
inline int matched_length(const CLASS_CH& choice, std::u16string_view text) {
  const bool guessed = choice.classifier == CLASSIFIER_NAME::WILDCARD || choice.classifier == CLASSIFIER_NAME::AMBI;
  return guessed || choice.flag(CLASS_CH_FLAGS::duplicate) ? 0 : choice.match_str(text);
}

}  // namespace zelk
