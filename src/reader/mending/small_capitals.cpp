#include "reader/mending/small_capitals.h"

#include "host/language/character_classes.h"

namespace zelk::reader {

std::vector<std::size_t> capitals_for_small_letters(std::span<const LETTER> letters) {
  std::vector<std::size_t> found;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    const std::size_t before_run = found.size();
    bool has_full_capital = false;
    for (; index < letters.size() && letters[index].style.has(LetterStyle::small_capital); ++index) {
      const LETTER& letter = letters[index];
      // Recognition gives the full capitals of a run its style too, and this mark besides.
      const bool is_full = letter.marks.has(LetterMark::clump_mark);
      if (ChrUIsUpper(letter.code) && is_full) has_full_capital = true;
      if (ChrUIsUpper(letter.code) && !is_full) found.push_back(index);
      if (letter.ends_line()) break;
    }
    if (!has_full_capital) found.resize(before_run);
  }
  return found;
}

void put_in_lower_case(std::span<LETTER> letters, std::span<const std::size_t> indices) {
  for (const std::size_t index : indices) {
    letters[index].code = ChrUConv2Lower(letters[index].code);
    letters[index].style.set(LetterStyle::small_capital);
  }
}

}  // namespace zelk::reader
