// Finds the best readings of a word that a word machine accepts.
#pragma once

#include "engine/model/model_fwd.h"

namespace zelk {

class PFSM_FACTORY;
class POLY_REGN;

struct WordSearchMode {
  bool letter_strings = false;  // instead of dictionary words
  bool top_choices = false;
};

// Adds the readings of the clumps from `first` up to `end` to the list, best first. `wildcards` may be null.
void word_search(CLUMP* first, CLUMP* end, int font, const char* wildcards, WordSearchMode mode, POLY_REGN& region,
                 const PFSM_FACTORY& factory, WORD_CH_LIST& readings);

}  // namespace zelk
