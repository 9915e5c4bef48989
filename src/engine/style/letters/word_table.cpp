// Cuts a batch into words and the words into sentences.

#include "engine/style/letters/word_table.h"

#include <algorithm>
#include <cstdlib>

#include "engine/style/letters/letter_traits.h"
#include "engine/style/letters/word_table_debug.h"

namespace zelk::style {
namespace {

// The extent and the number of the letters on a line so far.
struct LineSoFar {
  int extent = 0;
  int letters = 0;
};

// Not so in "A." and "e.g.", nor before a digit.
bool full_stop_ends_sentence(const GalleyWord& word, const GalleyWord& next) {
  // The second test finds the inner stop of "e.g.", two places before the last one. "No." passes
  // both, but does not end a sentence before "5" unless it ends its line.
  if (word.length() < 3 || word.letters[word.length() - 3].code == '.') return false;
  return word.ends_line() || !is_digit(next.letters.front().code);
}

// The last line of a paragraph falls short of the next line by more than a third.
bool ends_paragraph(const GalleyWord& word, const GalleyWord& next, const GalleyWord& end_of_next_line) {
  const GalleyLetter& last = word.letters.back();
  const GalleyLetter& below = end_of_next_line.letters.back();
  // The next line has to lie lower on the page, which rules out a jump to the top of another
  // column. If it runs from 100 to 1000, a third is 300, and a last word that ends at 650 falls
  // short by 350.
  return last.top < below.top && (below.right() - next.letters.front().left) / 3 < below.right() - last.right();
}

bool is_wide_gap(const GalleyWord& word, const GalleyWord& next, const LineSoFar& line) {
  constexpr int min_letters = 9;
  const int gap = std::abs(next.letters.front().left - word.letters.back().right());
  // The minimum of letters comes first and also prevents a division by zero. With 9 letters over
  // 180 pixels the gap must exceed 40, twice the mean width of a letter.
  return line.letters >= min_letters && gap > 2 * line.extent / line.letters;
}

// The words in the order of the walk, up to the bound of the sentence.
std::vector<GalleyWord*> words_walked(Words stretch, Walk walk) {
  std::vector<GalleyWord*> walked;
  for (std::size_t step = 0; step < stretch.size(); ++step) {
    GalleyWord& word = stretch[walk == Walk::forwards ? step : stretch.size() - 1 - step];
    const bool is_bound = (walk == Walk::forwards && word.flags.has(WordFlag::starts_sentence)) ||
                          (walk == Walk::backwards && word.flags.has(WordFlag::ends_sentence));
    // The first word is exempt, since a walk may begin at a bound: backwards from the last word of
    // a sentence, for example. The bound that stops the walk belongs to the next sentence and is
    // left out.
    if (step > 0 && is_bound) break;
    walked.push_back(&word);
  }
  return walked;
}

constexpr int max_plain_letters_passed = 4;

}  // namespace

std::vector<GalleyWord> build_word_table(std::span<GalleyLetter> entries) {
  std::vector<GalleyWord> words;
  int cursor = 0;
  while (std::optional<GalleyWord> word = make_galley_word(entries, static_cast<int>(words.size()), cursor)) {
    // Must be set before the word is added, while the last one in the table is still its
    // predecessor.
    word->flags.set(WordFlag::starts_line, words.empty() || words.back().ends_line());
    words.push_back(*word);
  }
  list_words_if_asked(words);
  // Needs the complete table, because it looks ahead to the next word and to the end of the next
  // line.
  split_sentences(words);
  return words;
}

void split_sentences(Words words) {
  if (words.empty()) return;
  words.front().flags.set(WordFlag::starts_sentence);
  words.back().flags.set(WordFlag::ends_sentence);

  LineSoFar line;
  for (auto word = words.begin(), next = word + 1; next != words.end(); ++word, ++next) {
    const GalleyLetter& last = word->letters.back();
    // Adds the widths of the words without the gaps between them, so that the extent divided by
    // the letters is the mean width of a letter.
    line.extent += last.right() - word->letters.front().left;
    line.letters += word->alphanumerics;

    bool ends = false;
    if (last.code == '.') {
      // The full stop decides alone. If it is taken for an abbreviation, neither the end of the
      // line nor a wide gap is considered.
      ends = full_stop_ends_sentence(*word, *next);
    } else if (is_among(last.code, "!:?") || last.code == Ravlin::null || last.cluster != next->letters[0].cluster) {
      ends = true;
    } else if (word->ends_line()) {
      const auto end_of_next_line = std::ranges::find_if(next, words.end(), &GalleyWord::ends_line);
      if (words.end() - end_of_next_line <= 1) return;
      ends = ends_paragraph(*word, *next, *end_of_next_line);
    } else {
      ends = is_wide_gap(*word, *next, line);
    }
    if (ends) {
      // The two flags are set as a pair, so that walks in both directions stop at the same place.
      word->flags.set(WordFlag::ends_sentence);
      next->flags.set(WordFlag::starts_sentence);
    }
    if (word->ends_line()) line = {};
  }
}

std::optional<int> word_prev_in_line(std::span<const GalleyWord> words, int index) {
  // Despite its name the step is bounded by the sentence, not by the line, and may lead to the
  // line before.
  if (index <= 0 || index >= std::ssize(words) || words[index].flags.has(WordFlag::starts_sentence)) return {};
  return index - 1;
}

std::optional<int> word_next_in_line(std::span<const GalleyWord> words, int index) {
  if (index < 0 || index + 1 >= std::ssize(words) || words[index].flags.has(WordFlag::ends_sentence)) return {};
  return index + 1;
}

std::vector<Words> lines_of(Words words) {
  return runs_of(words, [](const GalleyWord&, const GalleyWord& next) { return !next.starts_line(); });
}

int count_bold(std::span<const GalleyWord> words) {
  return static_cast<int>(std::ranges::count_if(words, &GalleyWord::is_bold));
}

bool bold_neighbour_test(Words stretch, Walk walk) {
  const std::vector<GalleyWord*> walked = words_walked(stretch, walk);
  int plain_letters = 0;
  // Starts at 1 because the first word is the one whose neighbours are in question. Plain words
  // with more than 4 letters and digits in all end the search.
  for (std::size_t i = 1; i < walked.size() && plain_letters <= max_plain_letters_passed; ++i) {
    const GalleyWord& word = *walked[i];
    if (word.alphanumerics > 2 && word.bold_marked > word.alphanumerics / 2) return true;
    // Even one bold letter resets the count, though its word may be too short or too plain to
    // settle the question.
    plain_letters = word.bold_marked == 0 ? plain_letters + word.alphanumerics : 0;
  }
  return false;
}

void extend_bold_run(Words stretch, Walk walk) {
  const std::vector<GalleyWord*> walked = words_walked(stretch, walk);
  std::size_t run_length = 0;
  int plain_letters = 0;
  int plain_length = 0;
  for (std::size_t i = 0; i < walked.size() && plain_letters <= max_plain_letters_passed; ++i) {
    const GalleyWord& word = *walked[i];
    if (word.bold_marked == 0) {
      plain_letters += word.alphanumerics;
      plain_length += word.length();
      continue;
    }
    // Too few of the letters since the last bold word are bold.
    if (plain_length > 0 && 6 * word.bold_marked < plain_length + word.length()) break;
    // The run reaches to the last bold word that was accepted, so plain words before it are taken
    // in and those after it are not. After 4 plain entries, a word of 8 needs 2 bold letters, as 6
    // * 2 reaches 4 + 8.
    run_length = i + 1;
    plain_letters = plain_length = 0;
  }
  // The votes wait until the end of the run is known. A word with evidence for regular may
  // withstand its vote.
  for (std::size_t i = 0; i < run_length; ++i) vote_bold(*walked[i]);
}

}  // namespace zelk::style
