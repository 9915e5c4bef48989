/*
 * Deletes one letter, then mends the spacing according to what now meets at its index.
 */
#include "host/page/forms/letter_removal.h"

namespace zelk {

void remove_from_text(CLetterCont& letters, int index) {
  const std::span<LETTER> text = letters.DeleteLetter(index);
  // Nothing follows the removed letter, so a space before it stays.
  if (index == std::ssize(text)) return;
  const bool opens_line = index == 0 || text[index - 1].ends_line();
  const bool follows_gap = opens_line || text[index - 1].is_word_space();
  if (follows_gap && (text[index].is_word_space() || (opens_line && text[index].ends_line()))) {
    letters.DeleteLetter(index);
  } else if (!opens_line && text[index - 1].is_word_space() && text[index].ends_line()) {
    letters.DeleteLetter(index - 1);
  } else if (!follows_gap && text[index].is_space()) {
    // The removed letter may have carried this mark, so the one before takes it over.
    text[index - 1].ends.set(LetterEnd::word);
  }
}

}  // namespace zelk
