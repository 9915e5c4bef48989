#include "reader/mending/lone_words.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "reader/mending/listed_words.h"

namespace zelk::reader {
namespace {

constexpr std::size_t max_letters = 32;
constexpr std::size_t min_length_of_split_word = 5;
constexpr std::size_t min_length_after_i = 4;  // "I ron", as the thin stroke leaves wide gaps

// In cap heights. A true space can be as narrow, which is why the letters must make one word as well.
constexpr double widest_gap = 0.36;
// Letters of double width, in which receipts print the total, also stand twice as far apart.
constexpr double cap_height_by_width = 1.2;
constexpr std::u16string_view wide_letters = u"mw";  // in any type

double widest_gap_after(const LETTER& letter) {
  const bool may_be_double = !is_one_of(ChrUConv2Lower(letter.code), wide_letters);
  return widest_gap * std::max<double>(letter.size, may_be_double ? cap_height_by_width * letter.width : 0);
}

// A typewriter face leaves more room beside its narrow letters than others leave between words: "parameters" would
// become "pa ramete rs". Its cells tell them from a true space, which in such a face is one more cell.
bool keeps_typewriter_pitch(std::span<const LETTER> line) {
  constexpr std::size_t min_letters = 5;
  // In pitches. An "r" stands 0.17 off, and a space moves a letter by 0.4.
  constexpr double tolerance = 0.2;
  constexpr double narrowest_letter = 0.48;
  constexpr double widest_letter = 1.1;
  std::vector<double> centres;
  for (const LETTER& letter : line) {
    if (!letter.is_space()) centres.push_back(letter.left + letter.width / 2.0);
  }
  if (centres.size() < min_letters) return false;
  const double pitch = (centres.back() - centres.front()) / static_cast<double>(centres.size() - 1);
  // Such a face makes its l and m about as wide as other letters. Without this, "a long" may keep a pitch.
  const auto is_odd_width = [&](const LETTER& letter) {
    return !letter.is_space() && (letter.width < narrowest_letter * pitch || letter.width > widest_letter * pitch);
  };
  if (std::ranges::any_of(line, is_odd_width)) return false;
  const auto is_off_pitch = [&](double left, double right) {
    return std::abs(right - left - pitch) > tolerance * pitch;
  };
  return std::ranges::adjacent_find(centres, is_off_pitch) == centres.end();
}

// In small letters, as it stands: "ron" is none, though Ron is.
bool is_small_word(std::u16string_view word, const LanguageSet& languages) {
  return std::ranges::any_of(
      languages.list(), [&](LANGUAGES language) { return spellings_of(word, language).has(EntryFlag::lower_case); });
}

// As in "Log In" or "Check Out".
bool begins_second_word(char16_t before, char16_t after) { return ChrUIsLower(before) && ChrUIsUpper(after); }

// The whole text without its spaces, if these are so narrow that it may be one word.
std::u16string lone_word(std::span<const LETTER> letters) {
  if (letters.empty() || letters.front().is_space() || !letters.back().ends_line()) return {};
  const bool is_typewritten = keeps_typewriter_pitch(letters);
  std::u16string word;
  for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
    if (!letters[i].is_space()) {
      word += letters[i].code;
      continue;
    }
    const LETTER& before = letters[i - 1];
    const LETTER& after = letters[i + 1];
    if (letters[i].ends_line()) return {};
    if (!is_typewritten && after.left - before.right() > widest_gap * before.size) return {};
    if (begins_second_word(before.code, after.code)) return {};
  }
  return word;
}

}  // namespace

bool is_space_inside_lone_word(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  return letters.size() <= max_letters && letters[index].is_space() && !letters[index].ends_line() &&
         is_listed(lone_word(letters), languages);
}

bool is_space_inside_split_word(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  if (index == 0 || index + 1 >= letters.size() || !letters[index].is_space() || letters[index].ends_line())
    return false;
  const auto is_letter = [&](std::size_t at) { return !letters[at].is_space() && ChrUIsAlpha(letters[at].code); };
  const LETTER& before = letters[index - 1];
  const LETTER& after = letters[index + 1];
  if (!is_letter(index - 1) || !is_letter(index + 1) || !ChrUIsLower(after.code)) return false;
  if (after.left - before.right() > widest_gap_after(before)) return false;

  std::size_t first = index - 1;
  while (first > 0 && is_letter(first - 1) && !letters[first - 1].ends_line()) --first;
  if (first > 0 && !letters[first - 1].is_space() && !letters[first - 1].ends_line()) return false;  // "You're trying"
  std::size_t last = index + 1;
  while (!letters[last].ends_line() && last + 1 < letters.size() && is_letter(last + 1)) ++last;
  std::u16string left;
  std::u16string right;
  for (std::size_t i = first; i < index; ++i) left += letters[i].code;
  for (std::size_t i = index + 1; i <= last; ++i) right += letters[i].code;
  // The "n" of "give n steps" is in no dictionary, but whole.
  const bool left_is_word = left.size() == 1 || is_listed(left, languages);
  const bool right_is_word = right.size() == 1 || is_small_word(right, languages);
  const std::size_t min_length = left == u"I" ? min_length_after_i : min_length_of_split_word;
  return left.size() + right.size() >= min_length && !(left_is_word && right_is_word) &&
         is_listed(left + right, languages);
}

}  // namespace zelk::reader
