/*
 * Goes through the page's letters once and changes a mark in place where three things agree: it
 * ends a word, the engine's first alternative was a figure, and its height lies between an
 * apostrophe's and a worn typewriter's.
 */
#include "reader/mending/footnote_figures.h"

#include <span>
#include <string>

#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

// Apostrophes are up to 0.4 cap heights high, but those of worn typewriters have 0.68 or more.
bool is_high_as_footnote(const LETTER& letter) {
  constexpr double min_height = 0.5;
  constexpr double max_height = 0.65;
  // With a cap height of 30 pixels, marks 15 to 19 pixels high pass.
  return letter.height >= min_height * letter.size && letter.height <= max_height * letter.size;
}

bool is_last_of_word(std::span<const LETTER> letters, std::size_t index) {
  return index + 1 == letters.size() || letters[index + 1].is_space();
}

}  // namespace

void read_footnote_figures(CLetterCont& container) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 1; index < letters.size(); ++index) {
    LETTER& mark = letters[index];
    const bool is_apostrophe = mark.code == u'\'' || mark.code == u'’' || mark.code == u'‘';
    if (!is_apostrophe || letters[index - 1].is_space() || !is_last_of_word(letters, index)) continue;
    const std::span<const std::u16string> others = container.alternatives(mark);
    // Only the first alternative counts, and one of several characters leaves the mark as it is.
    if (others.empty() || others[0].size() != 1 || !ChrUIsDigit(others[0][0])) continue;
    if (is_high_as_footnote(mark)) container.read_as(others[0][0], mark);
  }
}

}  // namespace zelk::reader
