// Settles the reading of one word. Its progress is kept in its WATER from one call to the next.
#pragma once

#include "engine/recognition/core/core_page.h"
#include "host/base/threshold.h"

namespace zelk {

// When the ambiguity search runs, if it is not switched off by 0.
enum AmbiguitySearchLevel {
  ambigs_for_unknown_words = 1,
  ambigs_for_single_readings = 2,  // also before settling a word with one dictionary reading
};
// For which words look-alikes are tried.
inline INT_THRESHOLD watch_use_ambigs{"watch_use_ambigs", ambigs_for_unknown_words};
// Decides between a lone "I" and "1" by the word that follows.
inline INT_THRESHOLD watch_fix_iwords{"watch_fix_iwords", 1};

// Repairs and reads the word until it is settled or must wait for the next iteration. With `adapt` its candidates are
// first shown to the adaptive classifier again.
void recognize_word(bool adapt, WORDGRP& word, const WordContext& context);

// Settles the word and teaches it to the adaptive classifier. False when a last ambiguity search finds more than the
// `known_readings` in the dictionaries.
bool finish_word(WORDGRP& word, int known_readings, const WordContext& context);

// These answer as watch_dict does. The second first offers the ambiguities of the best reading.
int read_again(WORDGRP& word, const WordContext& context);
int read_with_ambiguities(WORDGRP& word, const WordContext& context);

// Puts first the "I" or the "1" among a word's readings, as suits the reading of the next word.
void decide_lone_i(WORDGRP& word, const WORD_CH& following);

// Shows the word if the word display is switched on.
void debug_word(WORDGRP& word, POLY_REGN& region);

}  // namespace zelk
