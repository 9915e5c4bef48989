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

// The percent sign of a bold typewriter is not wider than its figures. Cut in two, it made "096" of "0%".
bool is_cut_percent_sign(std::span<const LETTER> letters, std::size_t nine) {
  constexpr double max_width = 1.35;  // in figures; "96" has 2 and more
  if (nine == 0 || nine + 1 >= letters.size() || letters[nine].code != u'9' || letters[nine + 1].code != u'6')
    return false;
  const LETTER& before = letters[nine - 1];
  return ChrUIsDigit(before.code) && letters[nine + 1].right() - letters[nine].left <= max_width * before.width;
}

void join_cut_percent_signs(CLetterCont& container) {
  for (int index = container.size() - 2; index > 0; --index) {
    if (!is_cut_percent_sign(container.GetText(), index)) continue;
    LETTER& sign = container.GetText()[index];
    const LETTER& rest = container.GetText()[index + 1];
    sign.set_rect(sign.rect() | rest.rect());
    sign.ends = rest.ends;
    container.read_as(u'%', sign);
    container.DeleteLetters(index + 1, 1);
  }
}

}  // namespace

void read_percentages(CLetterCont& container) {
  join_cut_percent_signs(container);
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t index = 1; index < letters.size(); ++index) {
    if (letters[index].code == u'¾' && ChrUIsDigit(letters[index - 1].code) &&
        is_rather(u'%', letters[index], container)) {
      container.read_as(u'%', letters[index]);
    }
  }
  for (std::size_t index = 0; index + 1 < letters.size(); ++index) {
    const bool is_zero = letters[index].code == u'O' && letters[index + 1].code == u'%' && begins_word(letters, index);
    if (is_zero) container.read_as(u'0', letters[index]);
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
