#include "reader/mending/percentages.h"

#include <string_view>

#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

// Of a real ¾ they are surer, or think of other fractions first. That holds for blurred typewriter faces too, where it
// is as narrow as a percent sign.
bool is_rather(char16_t sign, const LETTER& letter, const CLetterCont& container) {
  constexpr int max_confidence = 50;
  const auto alternatives = container.alternatives(letter);
  return 100 - letter.error_estimate() < max_confidence && !alternatives.empty() &&
         alternatives.front() == std::u16string_view(&sign, 1);
}

bool begins_word(std::span<const LETTER> letters, std::size_t index) {
  return index == 0 || letters[index - 1].is_space() || letters[index - 1].code == u'(';
}

// As in "6%", "6.00%" or, behind an "@" that stands apart, " 6%".
bool is_percentage(std::span<const LETTER> letters) {
  std::size_t index = !letters.empty() && letters[0].is_space() && !letters[0].ends_line() ? 1 : 0;
  if (index == letters.size() || !ChrUIsDigit(letters[index].code)) return false;
  while (index < letters.size() && (ChrUIsDigit(letters[index].code) || letters[index].code == u'.')) ++index;
  return index < letters.size() && letters[index].code == u'%';
}

}  // namespace

void read_percentages(CLetterCont& container) {
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 1; index < letters.size(); ++index) {
    if (letters[index].code == u'¾' && ChrUIsDigit(letters[index - 1].code) &&
        is_rather(u'%', letters[index], container)) {
      container.read_as(u'%', letters[index]);
    }
  }
  for (std::size_t index = 0; index < letters.size(); ++index) {
    const bool may_be_at = letters[index].code == u'0' || letters[index].code == u'8';
    if (may_be_at && begins_word(letters, index) && is_percentage(letters.subspan(index + 1)) &&
        is_rather(u'@', letters[index], container)) {
      container.read_as(u'@', letters[index]);
    }
  }
}

}  // namespace zelk::reader
