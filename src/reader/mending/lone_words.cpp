#include "reader/mending/lone_words.h"

#include <algorithm>
#include <string>

#include "host/language/character_classes.h"
#include "reader/mending/listed_words.h"

namespace zelk::reader {
namespace {

constexpr std::size_t max_letters = 32;

// In cap heights. A true space can be as narrow, which is why the letters must make one word as well.
constexpr double widest_gap = 0.36;

// As in "Log In" or "Check Out".
bool begins_second_word(const LETTER& before, const LETTER& after) {
  return ChrUIsLower(before.code) && ChrUIsUpper(after.code);
}

}  // namespace

bool is_space_inside_lone_word(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages) {
  if (letters.size() > max_letters || !letters[index].is_space() || letters[index].ends_line()) return false;
  if (letters.front().is_space() || !letters.back().ends_line()) return false;
  std::u16string word;
  for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
    if (!letters[i].is_space()) {
      word += letters[i].code;
      continue;
    }
    const LETTER& before = letters[i - 1];
    const LETTER& after = letters[i + 1];
    if (letters[i].ends_line() || after.left - before.right() > widest_gap * before.size) return false;
    if (begins_second_word(before, after)) return false;
  }
  return is_listed(word, languages);
}

}  // namespace zelk::reader
