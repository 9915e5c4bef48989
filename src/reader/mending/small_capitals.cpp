#include "reader/mending/small_capitals.h"

#include <algorithm>
#include <utility>

#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

// Recognition gives the full capitals of a run its style too, and this mark besides.
bool is_full(const LETTER& letter) { return letter.marks.has(LetterMark::clump_mark); }

// A line with so many small capitals is prose, and the next may be its end, without a full one. Under a shorter line,
// which may be a heading, such a line may as well be in capitals of a smaller type.
constexpr std::size_t min_in_line_of_prose = 30;

// No word of small capitals ends in a full one unless it begins with one. In some faces the "T" is higher than the
// other capitals, and "VAT" would turn into "vaT".
bool only_ends_in_full_capital(std::span<const LETTER> letters, std::size_t index) {
  std::size_t first = index;
  std::size_t last = index;
  while (first > 0 && ChrUIsUpper(letters[first - 1].code) && !letters[first - 1].ends_line()) --first;
  while (last + 1 < letters.size() && ChrUIsUpper(letters[last + 1].code) && !letters[last].ends_line()) ++last;
  return !is_full(letters[first]) && is_full(letters[last]);
}

// The initials of "J. D. Ergle" are no words, and in old type may be lower than the capitals after them.
bool is_in_word(std::span<const LETTER> letters, std::size_t index) {
  return (index > 0 && ChrUIsAlpha(letters[index - 1].code)) ||
         (index + 1 < letters.size() && ChrUIsAlpha(letters[index + 1].code));
}

}  // namespace

std::vector<std::size_t> capitals_for_small_letters(std::span<const LETTER> letters) {
  std::vector<std::size_t> found;
  bool goes_on_from_above = false;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    const std::size_t before_run = found.size();
    bool has_full_capital = std::exchange(goes_on_from_above, false);
    for (; index < letters.size() && letters[index].style.has(LetterStyle::small_capital); ++index) {
      const LETTER& letter = letters[index];
      if (ChrUIsUpper(letter.code) && !only_ends_in_full_capital(letters, index)) {
        if (is_full(letter)) {
          has_full_capital = true;
        } else {
          found.push_back(index);
        }
      }
      if (letter.ends_line()) {
        goes_on_from_above = has_full_capital && found.size() - before_run >= min_in_line_of_prose;
        break;
      }
    }
    const auto run = std::span(found).subspan(before_run);
    const bool has_word = std::ranges::any_of(run, [&](std::size_t place) { return is_in_word(letters, place); });
    if (!has_full_capital || !has_word) found.resize(before_run);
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
