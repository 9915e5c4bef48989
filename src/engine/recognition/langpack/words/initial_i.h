// Settles by context what shapes cannot: "il" against "Il" and "II", "Ill" against "III", and "it" against "It".
#pragma once

#include "engine/recognition/langpack/word_poset.h"
#include "host/language/languages.h"

namespace zelk {

// Adjusts the values of readings that have just been valued.
void settle_initial_i(const WordPoset& slots, const WORDGRP& word, LANGUAGES main_language);

// Penalises "ll" and "lll" where the strokes may be a Roman numeral: in small letters they are no word.
void settle_numeral(const WordPoset& slots, const WORDGRP& word);

// The marks of "‘I’ll" look like a T when they are taken together, and those of "I’ve" like an E.
void settle_contracted_i(const WordPoset& slots, LANGUAGES main_language);

}  // namespace zelk
