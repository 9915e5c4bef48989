// Values the readings of a word by the adaptive classifier's ratings alone. For tools; recognition does not use it.
#pragma once

#include <span>

#include "engine/model/model_fwd.h"

namespace zelk {

// Of the pairs from `from` up to `to`, weighted by their perimeters; lower is better.
int amm_score_segment(const WORD_CH& reading, int from, int to);
// The stretches where the two differ and `a` is better, less those where `b` is.
int compare_by_amm(const WORD_CH& a, const WORD_CH& b);

// Set word_lp to the balance of the comparisons with all the others. The second leaves out duplicates and junk.
void value_word_by_amm(std::span<WORD_CH* const> readings);
void value_word_poset_amm(WORD_CH_LIST& readings);

}  // namespace zelk
