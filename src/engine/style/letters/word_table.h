// The words of a batch, with the lines and the sentences that they form.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/style/letters/galley_word.h"

namespace zelk::style {

using Words = std::span<GalleyWord>;

// A sentence here is any stretch that is likely to keep its style: it also ends with a paragraph, at a wide gap and
// where the letters' cluster changes.
std::vector<GalleyWord> build_word_table(std::span<GalleyLetter> entries);
void split_sentences(Words words);

// The word before or after one, within its sentence.
std::optional<int> word_prev_in_line(std::span<const GalleyWord> words, int index);
std::optional<int> word_next_in_line(std::span<const GalleyWord> words, int index);

// The longest stretches in which `same(word, next)` holds throughout.
template <class Same>
std::vector<Words> runs_of(Words words, Same same) {
  std::vector<Words> runs;
  for (std::size_t first = 0, end = 1; first < words.size(); ++end) {
    if (end < words.size() && same(words[end - 1], words[end])) continue;
    runs.push_back(words.subspan(first, end - first));
    first = end;
  }
  return runs;
}

std::vector<Words> lines_of(Words words);
int count_bold(std::span<const GalleyWord> words);

// A walk through a stretch of words. Two of the three end at the bound of a sentence.
enum class Walk { forwards, backwards, backwards_across_sentences };

// Whether a mostly bold word follows the word that the walk starts from, within a few plain letters.
bool bold_neighbour_test(Words stretch, Walk walk);
// Votes for bold from the start of the walk as far as partly bold words follow each other closely.
void extend_bold_run(Words stretch, Walk walk);

}  // namespace zelk::style
