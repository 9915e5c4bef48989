// The tools of the word strategy, one for each objective. Each answers the number of its gains, or word_finished.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Nothing was left to repair, and the word has gone to finish_word.
inline constexpr int word_finished = -1;

// Chops and joins the candidates that score badly, or failing that the suspect characters.
int weapon_repair(WORDGRP& word, const WordContext& context);
// The same with more trust in the best reading.
int weapon_check_single(WORDGRP& word, int known_readings, const WordContext& context);
// Chops until the classifiers see the characters that the dictionary readings propose.
int weapon_dict_chop(WORDGRP& word, const WordContext& context);
// Lets the dictionaries propose characters for the bad candidates.
int weapon_wildcards(WORDGRP& word, const WordContext& context);

}  // namespace zelk
