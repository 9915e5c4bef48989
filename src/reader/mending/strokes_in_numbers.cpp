#include "reader/mending/strokes_in_numbers.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

// From centre to centre, in cap heights. In a list of ingredients set in Times, the unit of "5 l water" stands 0.84
// from the figure, and was read as the end of "51".
constexpr double widest_figure_cell = 0.82;

constexpr std::u16string_view signs_in_numbers = u".,:;/()[]%-–";

bool is_digit(const LETTER& letter) { return ChrUIsDigit(letter.code); }
bool is_stroke(const LETTER& letter) { return letter.code == u'l' || letter.code == u'I' || letter.code == u'1'; }
bool may_be_figure(const LETTER& letter) { return is_digit(letter) || is_stroke(letter); }
bool is_in_number(const LETTER& letter) {
  return may_be_figure(letter) || signs_in_numbers.find(letter.code) != signs_in_numbers.npos;
}

bool ends_word(std::span<const LETTER> letters, std::size_t index) {
  return index + 1 == letters.size() || letters[index].ends_line() || letters[index + 1].is_space() ||
         letters[index + 1].zone != letters[index].zone;
}

// A capital I may well stand alone.
bool is_lone_one(std::span<const LETTER> letters, std::size_t index) {
  const bool begins_word = index == 0 || letters[index - 1].is_space() || ends_word(letters, index - 1);
  return is_stroke(letters[index]) && letters[index].code != u'I' && begins_word && ends_word(letters, index);
}

std::span<const LETTER> word_at(std::span<const LETTER> letters, std::size_t index) {
  std::size_t first = index;
  while (first > 0 && !letters[first - 1].is_space() && !ends_word(letters, first - 1)) --first;
  std::size_t last = index;
  while (!ends_word(letters, last)) ++last;
  return letters.subspan(first, last + 1 - first);
}

// The l of "1 lamp" is a part of its word, however near the 1 it stands.
bool may_continue_number(std::span<const LETTER> letters, std::size_t index) {
  return is_digit(letters[index]) ||
         (is_stroke(letters[index]) && std::ranges::all_of(word_at(letters, index), is_in_number));
}

bool is_space_inside_number(std::span<const LETTER> letters, std::size_t index) {
  if (index == 0 || index + 1 == letters.size() || !letters[index].is_space() || letters[index].ends_line())
    return false;
  const LETTER& before = letters[index - 1];
  const LETTER& after = letters[index + 1];
  if (!may_continue_number(letters, index - 1) || !may_continue_number(letters, index + 1)) return false;
  if (!is_lone_one(letters, index - 1) && !is_lone_one(letters, index + 1)) return false;
  const double distance = (after.left + after.right() - before.left - before.right()) / 2.0;
  return distance > 0 && distance <= widest_figure_cell * before.size;
}

// Takes the spaces out. A stroke beside one of them is a figure too.
void close_up_numbers(CLetterCont& container) {
  const std::span<LETTER> letters = container.GetText();
  std::vector<std::size_t> spaces;
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (is_space_inside_number(letters, index)) spaces.push_back(index);
  }
  if (spaces.empty()) return;

  for (const std::size_t space : spaces) {
    letters[space - 1].ends.clear(LetterEnd::word);
    for (LETTER* neighbour : {&letters[space - 1], &letters[space + 1]}) {
      if (!is_digit(*neighbour)) container.read_as(u'1', *neighbour);
    }
  }
  std::vector<LETTER> kept;
  kept.reserve(letters.size());
  for (std::size_t index = 0; index < letters.size(); ++index) {
    if (!std::ranges::binary_search(spaces, index)) kept.push_back(letters[index]);
  }
  container.Attach(std::move(kept));
}

// Not at the end: "20l" may be litres.
bool is_l_for_one(std::span<const LETTER> word, std::size_t index, bool is_behind_mended) {
  return is_behind_mended || (index + 1 < word.size() && (is_digit(word[index + 1]) || word[index + 1].code == u'l'));
}

bool is_capital_i_for_one(std::span<const LETTER> word, std::size_t index) {
  if (index > 0 && is_digit(word[index - 1])) return true;
  return index + 1 < word.size() && is_digit(word[index + 1]) && std::ranges::any_of(word.first(index), is_digit);
}

// "1979" was read as "I979". But "I405" is a road, and "I0034567" an article.
bool begins_year(std::span<const LETTER> word, std::size_t index) {
  constexpr std::u16string_view centuries = u"89";
  constexpr int figures_after_one = 3;
  return index + 1 < word.size() && centuries.find(word[index + 1].code) != centuries.npos &&
         std::ranges::count_if(word, is_digit) == figures_after_one;
}

// "15%" was read as "I5%".
bool begins_percentage(std::span<const LETTER> word, std::size_t index) {
  std::size_t end = index + 1;
  while (end < word.size() && is_digit(word[end])) ++end;
  return end > index + 1 && end < word.size() && word[end].code == u'%';
}

// "5l" is five litres, "l1" a norm or a variable, and "41-II" a house number. So in a short word an l stays, and an I
// is a one only where the classifiers have thought of that as well.
void read_as_number(std::span<LETTER> word, CLetterCont& letters) {
  constexpr int max_figures_of_short_word = 2;
  if (!std::ranges::all_of(word, is_in_number) || std::ranges::none_of(word, is_digit)) return;
  if (word.front().style.has(LetterStyle::fixed_pitch)) return;
  const bool is_short = std::ranges::count_if(word, may_be_figure) <= max_figures_of_short_word;
  bool is_mended = false;
  for (std::size_t index = 0; index < word.size(); ++index) {
    LETTER& letter = word[index];
    if (letter.code == u'l') {
      is_mended = !is_short && is_l_for_one(word, index, /*is_behind_mended=*/is_mended);
    } else {
      const bool is_in_doubt = letters.has_alternative(letter, u'1');
      is_mended = letter.code == u'I' && (begins_percentage(word, index) || (begins_year(word, index) && is_in_doubt) ||
                                          (is_capital_i_for_one(word, index) && (!is_short || is_in_doubt)));
    }
    if (is_mended) letters.read_as(u'1', letter);
  }
}

}  // namespace

void read_strokes_in_numbers(CLetterCont& container) {
  close_up_numbers(container);
  const std::span<LETTER> letters = container.GetText();
  for (std::size_t start = 0, end = 0; end < letters.size(); ++end) {
    if (letters[end].is_space()) {
      start = end + 1;
    } else if (ends_word(letters, end)) {
      read_as_number(letters.subspan(start, end + 1 - start), container);
      start = end + 1;
    }
  }
}

}  // namespace zelk::reader
