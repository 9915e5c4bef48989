// The order of a candidate's choices: log-probability choices first, most probable at the front, then the classifiers'
// own answers. A newcomer goes after its equals. Within each of the two zones, repeats of a string are marked
// duplicate.
#pragma once

#include <memory>

#include "engine/model/choice/choice.h"

namespace zelk {

class MANWIN;
class POLY_REGN;

// Orders the classifiers' answers by rank, distance and classifier. Returns the choice in its place.
CLASS_CH* insert_choice_into_poset(std::unique_ptr<CLASS_CH> choice, CLASS_CH_LIST& list);

// For answers that are not ranked yet: those that fit the sublines first, then by distance and classifier.
CLASS_CH* insert_choice_into_poset2(std::unique_ptr<CLASS_CH> choice, CLASS_CH_LIST& list);

// Restores the order after log-probabilities were changed in place.
void preen_poset_order(CLASS_CH_LIST& list);

void reset_duplicates(CLASS_CH_LIST& list);

// Lets the caller add to the listing of a choice.
using ChoiceDisplay = void (*)(MANWIN*, CLASS_CH*, CLUMPGRP*, WORDGRP*, POLY_REGN*);

void print_poset(CLUMPGRP& group, WORDGRP* word, MANWIN& window, POLY_REGN* region, ChoiceDisplay display = nullptr);

}  // namespace zelk
