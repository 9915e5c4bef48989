// Keeps abbreviations from becoming the words that they look like.
#pragma once

#include "engine/recognition/langpack/word_poset.h"

namespace zelk {

// No dictionary lists all the abbreviations that a form or a letterhead is full of: "CDD" would become "COD", though
// no classifier takes the "D" for an "O". Where they all agree on the letters of a short word in capitals, these count
// for more than a dictionary.
void settle_acronyms(const WordPoset& slots);

}  // namespace zelk
