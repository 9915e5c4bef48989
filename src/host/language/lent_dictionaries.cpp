/*
 * Keeps for each language the word list that a classifier has lent, as a first state and two
 * callbacks, and collects its words by trying letter after letter. lent_words finds nothing before
 * setup_zpx_pfsm has run for the language, or after forget_zpx_pfsms.
 */
#include "host/language/lent_dictionaries.h"

#include <algorithm>
#include <array>
#include <iterator>

#include "host/language/character_classes.h"
#include "host/language/engine_code_page.h"

namespace zelk {
namespace {

// A damaged list may hold loops.
constexpr std::size_t longest_word = 40;
// Bounds the whole walk, as `longest_word` bounds its depth. When it is reached, the words found
// so far are returned.
constexpr int max_prefixes = 4'000'000;

struct LentDictionary {
  ZPX_FSM_STATE root;
  ZpxCharCallback advance = nullptr;
  ZpxEndCallback at_end = nullptr;
};

std::array<LentDictionary, language_count> lent;

}  // namespace

void setup_zpx_pfsm(ZPX_FSM_STATE root, LANGUAGES language, ZpxCharCallback advance, ZpxEndCallback at_end) {
  // A number outside the table makes at() throw; a second list for a language replaces the first.
  lent.at(number_of(language)) = {root, advance, at_end};
}

void forget_zpx_pfsms() { lent = {}; }

std::vector<std::u16string> lent_words(LANGUAGES language) {
  const LentDictionary& dictionary = lent.at(number_of(language));
  if (!dictionary.advance) return {};
  std::u16string letters;
  std::ranges::copy_if(engine_code_page, std::back_inserter(letters), ChrUIsLower);

  std::vector<std::u16string> words;
  // Used as a stack, so the words come out in no alphabetical order.
  std::vector<std::pair<std::u16string, ZPX_FSM_STATE>> open{{u"", dictionary.root}};
  for (int visited = 0; !open.empty() && visited < max_prefixes; ++visited) {
    const auto [prefix, state] = std::move(open.back());
    open.pop_back();
    if (dictionary.at_end(state)) words.push_back(prefix);
    for (const char16_t letter : letters) {
      // Each letter is tried on a fresh copy, since the callback changes the state it is given.
      ZPX_FSM_STATE next = state;
      if (prefix.size() < longest_word && dictionary.advance(letter, next)) open.emplace_back(prefix + letter, next);
    }
  }
  return words;
}

}  // namespace zelk
