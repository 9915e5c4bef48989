// Tells a lone zero from the capital O, as Portuguese has it for an article.
#pragma once

#include "engine/recognition/langpack/word_poset.h"

namespace zelk {

// Where the readings differ in that, penalises those that do not fit the ring's width. To the classifiers both are one
// shape, and among letters the sequence decides, but here there is none: "É 0" was read as "É O", and "O tipo" as
// "0 tipo".
void settle_lone_ring(const WordPoset& slots, const WORDGRP& word);

}  // namespace zelk
