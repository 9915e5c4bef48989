// Listings of the galley's words and letters, written into the debug folder.
#pragma once

#include <span>
#include <string>

#include "engine/style/letters/galley_word.h"

namespace zelk::style {

// Codes beyond ASCII show as "?".
char shown_as(Ravlin code);
std::string text_of(const GalleyWord& word);

// "word_table.txt", while the tunable fcon_list_words is set.
void list_words_if_asked(std::span<const GalleyWord> words);
// "stroke.dat": the letters of one cluster, or all for `no_cluster`.
void dump_stroke_data(std::span<const GalleyLetter> letters, int cluster, const CImage& image);
// "gwords.txt"
void dump_bold_words(std::span<const GalleyWord> words);

}  // namespace zelk::style
