// Spreads a weight from word to word where the same letters have the same gaps in both. The pass does not use these
// rules. They need the letters' gap ratios and margins; `limit` is the difference of ratios below which two words count
// as alike.
#pragma once

#include <optional>

#include "engine/style/letters/word_table.h"

namespace zelk::style {

// Sets each word's differences from the two words before it and the two after it.
void measure_word_gap_differences(Words words, int dpi);
// The smaller magnitude of the differences that two neighbours have towards each other.
std::optional<int> facing_difference(const GalleyWord& earlier, const GalleyWord& later);

// From the words that are on a side to their undecided neighbours, as far as it goes.
void spread_regular(Words words, int limit);
void spread_bold(Words words, int limit);
// As the last, and a word with far smaller gaps than its regular neighbour becomes bold too.
void spread_mixed(Words words, int limit);

// By how much the gaps of `other` exceed those of `word`, over the letters of `word` that passed a limit.
std::optional<int> letter_pair_difference(const GalleyWord& word, const GalleyWord& other);

// One or two words of a line that are like its four or more words of the other weight take that weight.
void even_out_lines(Words words, int dpi, int limit);
// Changes the weight of the first word of a bold run, and of the word after it, when it is like the run's words.
void move_run_ends(Words words, int dpi, int limit);
// Takes the bold marks from a long, light run of bold words, or of the others, with much evidence of being regular.
void clear_long_runs(Words words, bool of_bold_words);

}  // namespace zelk::style
