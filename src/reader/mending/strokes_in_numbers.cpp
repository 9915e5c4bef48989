#include "reader/mending/strokes_in_numbers.h"

#include <algorithm>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "host/language/character_classes.h"
#include "reader/mending/bare_strokes.h"

namespace zelk::reader {
namespace {

// From centre to centre, in cap heights. In a list of ingredients set in Times, the unit of "5 l water" stands 0.84
// from the figure, and was read as the end of "51".
constexpr double widest_figure_cell = 0.82;

constexpr std::u16string_view signs_in_numbers = u".,:;/()[]%-–";

bool is_stroke(const LETTER& letter) { return letter.code == u'l' || letter.code == u'I' || letter.code == u'1'; }
bool may_be_figure(const LETTER& letter) { return ChrUIsDigit(letter.code) || is_stroke(letter); }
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
  return ChrUIsDigit(letters[index].code) ||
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

// Takes them out, and answers the places of the strokes that stood beside them.
std::vector<std::size_t> close_up_numbers(CLetterCont& letters) {
  const std::span<const LETTER> read = letters.GetText();
  std::vector<LETTER> kept;
  kept.reserve(read.size());
  std::vector<std::size_t> ones;
  const auto note_last = [&] {
    const std::size_t last = kept.size() - 1;
    if (kept[last].code != u'1' && is_stroke(kept[last]) && (ones.empty() || ones.back() != last)) ones.push_back(last);
  };
  bool continues_number = false;
  for (std::size_t index = 0; index < read.size(); ++index) {
    if (is_space_inside_number(read, index)) {
      kept.back().ends.clear(LetterEnd::word);
      note_last();
      continues_number = true;
    } else {
      kept.push_back(read[index]);
      if (std::exchange(continues_number, false)) note_last();
    }
  }
  letters.Attach(std::move(kept));
  return ones;
}

// "5l" is five litres, "l1" a norm or a variable, and "41-II" a house number. So in a short word only a stroke that the
// classifiers took for a 1 as well is one.
void read_as_number(std::span<LETTER> word, CLetterCont& letters) {
  constexpr int most_figures_of_short_word = 2;
  const auto is_digit = [](const LETTER& letter) { return ChrUIsDigit(letter.code); };
  if (!std::ranges::all_of(word, is_in_number) || std::ranges::none_of(word, is_digit)) return;
  if (word.front().style.has(LetterStyle::fixed_pitch)) return;
  const bool is_short = std::ranges::count_if(word, may_be_figure) <= most_figures_of_short_word;
  bool follows_figure = false;
  bool is_behind_mended = false;
  for (std::size_t i = 0; i < word.size(); ++i) {
    const bool is_behind_figure = i > 0 && is_digit(word[i - 1]);
    const bool is_before_figure = i + 1 < word.size() && is_digit(word[i + 1]);
    const bool is_before_stroke = i + 1 < word.size() && word[i + 1].code == u'l';
    bool is_one = false;
    if (word[i].code == u'l') {
      is_one = !is_short && (is_before_figure || is_before_stroke || is_behind_mended);
    } else if (word[i].code == u'I') {
      is_one = (is_behind_figure || (follows_figure && is_before_figure)) &&
               (!is_short || std::ranges::count(letters.alternatives(word[i]), std::u16string(u"1")) > 0);
    }
    if (is_one) read_as(u'1', word[i], letters);
    is_behind_mended = is_one;
    follows_figure |= is_digit(word[i]);
  }
}

}  // namespace

void read_strokes_in_numbers(CLetterCont& container) {
  const std::vector<std::size_t> ones = close_up_numbers(container);
  const std::span<LETTER> letters = container.GetText();
  for (const std::size_t place : ones) read_as(u'1', letters[place], container);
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
