// Corrects what a classifier cannot know from a shape alone.
#pragma once

#include "engine/model/choice/choice.h"

namespace zelk {

// Settles by the candidate's place on its line what differs only in that: o, O and the degree sign, comma and
// apostrophe. The result is ordered best first, with repeats marked. The candidate's sublines must be known.
CLASS_CH_LIST corrected_answers(CLASS_CH_LIST answers, const CLUMPGRP& group, CLASSIFIER_NAME classifier);

// Whether the classifier's answers that do not fit the sublines rank after all those that do.
constexpr bool ranks_by_sublines(CLASSIFIER_NAME classifier) {
  return classifier == CLASSIFIER_NAME::CSEL || classifier == CLASSIFIER_NAME::ZPX;
}

}  // namespace zelk
