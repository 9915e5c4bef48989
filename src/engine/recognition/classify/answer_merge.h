// Turns a classifier's corrected answers into choices of the candidate.
#pragma once

#include "engine/model/choice/choice.h"

namespace zelk {

class POLY_REGN;

// Drops the answers with a character that the region's filter does not allow.
void drop_filtered_answers(CLASS_CH_LIST& answers, const POLY_REGN& region);

// Ranks the answers, which come best first, and adds them without their repeats. Words point to choices, so one that
// the classifier gave before is kept and takes the new distance; if it is not offered again it sinks to the distance of
// a reject, unless this is only a `rating`. Returns the number of answers, which is made 1 by a reject if need be.
int merge_answers(CLASS_CH_LIST answers, CLUMPGRP& group, CLASSIFIER_NAME classifier, bool rating);

void add_reject(CLUMPGRP& group, CLASSIFIER_NAME classifier);

// The classifier's choice of the least distance, the first of equals; null when it has none.
CLASS_CH* nearest_choice_of(CLUMPGRP& group, CLASSIFIER_NAME classifier);

}  // namespace zelk
