// Finds the best readings of a word by its choices and by how likely their sequence is.
#pragma once

#include "engine/model/model_fwd.h"
#include "host/language/languages.h"

namespace zelk {

// The shape model counts only while the letter model does not.
struct ViterbiWeights {
  float letter = 0;
  float shape = 0;
  float classification = 1;
};

// Appends up to `wanted` readings of the clumps from `first` up to `end`, and returns their number.
int viterbi_search(LANGUAGES language, ViterbiWeights weights, CLUMP* first, CLUMP* end, int wanted, int beam,
                   WORD_CH_LIST& readings);

// The score that the search would give the reading.
int value_viterbi_word(const WORD_CH& reading, LANGUAGES language, ViterbiWeights weights, CLUMP* first, CLUMP* end,
                       bool trace = false);

}  // namespace zelk
