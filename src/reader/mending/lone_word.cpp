/*
 * Strings the letters together without their spaces and looks the result up in each language until
 * one lists it. The spaces are judged first, on the way, so that a single wide one, or a line's
 * end amid the text, settles the matter without a dictionary.
 */
#include "reader/mending/lone_word.h"

#include <algorithm>
#include <optional>
#include <string>
#include <string_view>

#include "host/language/character_classes.h"
#include "host/language/lexicon.h"
#include "host/language/spell_check.h"

namespace zelk::reader {
namespace {

constexpr std::size_t max_letters = 32;

bool is_listed(std::u16string_view word, LANGUAGES language) {
  const Dictionary* dictionary = ChkGetMDMD(language);
  if (!dictionary) return false;
  std::optional<Lexicon::Node> node = dictionary->words.root();
  for (const char16_t code : word) {
    node = dictionary->words.follow(*node, ChrUConv2Lower(code));
    if (!node) return false;
  }
  return dictionary->words.flags(*node).any();
}

// A true space can be as narrow, which is why the letters must make one word as well. "Log In" is two.
bool may_be_inside_word(const LETTER& before, const LETTER& after) {
  constexpr double widest_gap = 0.36;  // in cap heights
  // With a cap height of 30 pixels, a gap of 10 passes and one of 11 does not.
  return after.left - before.right() <= widest_gap * before.size &&
         !(ChrUIsLower(before.code) && ChrUIsUpper(after.code));
}

}  // namespace

bool is_lone_word(std::span<const LETTER> letters, const LanguageSet& languages) {
  // As the text cannot begin with a space, each space met below has a letter or another space
  // before it to measure from. The limit counts spaces too.
  if (letters.size() < 2 || letters.size() > max_letters || letters.front().is_space()) return false;
  std::u16string word;
  for (std::size_t i = 0; i + 1 < letters.size(); ++i) {
    if (!letters[i].is_space()) {
      word += letters[i].code;
    } else if (letters[i].ends_line() || !may_be_inside_word(letters[i - 1], letters[i + 1])) {
      return false;
    }
  }
  return std::ranges::any_of(languages.list(), [&](LANGUAGES language) { return is_listed(word, language); });
}

}  // namespace zelk::reader
