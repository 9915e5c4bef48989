// Decides the weight of whole words from their marked letters and their surroundings, and hands it back to the letters.
#pragma once

#include "engine/style/letters/word_table.h"
#include "engine/style/weight/bold_pass_state.h"

namespace zelk::style {

// Whether most of a word's letters are marked bold.
bool has_bold_majority(const GalleyWord& word);

// Votes on each word by its own letters alone, which the pass does not use: by their bold marks, by the margins of
// their gap ratios, and against a word with a letter that has votes from both sides.
void vote_by_majorities(Words words);
void vote_by_margins(Words words);
void vote_disputed_words_regular(Words words);

void decide_word_bold(BoldPassState& state);
// Also gives a line the face that nearly all of its words have.
void set_final_letter_marks(PageAnalysis& analysis);

}  // namespace zelk::style
