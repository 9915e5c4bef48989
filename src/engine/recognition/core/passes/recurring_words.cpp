#include "engine/recognition/core/passes/recurring_words.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <set>
#include <span>
#include <string>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::size_t min_recurring_length = 4;
constexpr std::size_t letters_per_doubt = 4;  // of a word, so that enough of it is sure

constexpr int min_lp_of_sure_word = -10000;     // three in four
constexpr int min_lp_of_sure_letter = -50000;   // one in four; the word vouches for it
constexpr int max_lp_in_unknown_word = -25000;  // one in two
constexpr int max_lp_in_known_word = -80000;    // one in ten

// The letters and signs of a reading, without the gaps that it closed.
std::vector<GRPNCH*> characters_of(WORD_CH& reading) {
  std::vector<GRPNCH*> characters;
  for (GRPNCH& pair : reading.pairs()) {
    if (pair.group && pair.choice && !pair.group->is_space()) characters.push_back(&pair);
  }
  return characters;
}

char16_t sole_char(const GRPNCH& pair) { return pair.choice->length() == 1 ? pair.choice->get_ch() : null_char; }
int letter_lp(const GRPNCH& pair) { return LANGPACK::class_seg_lp(*pair.choice, pair.group); }

using WordsByLength = std::map<std::size_t, std::set<std::u16string>>;

// In small letters, capitalised and in capitals.
void add_sure_word(WORD_CH& reading, WordsByLength& words) {
  if (!reading.from_dictionary() || reading.word_lp < min_lp_of_sure_word) return;
  std::u16string text;
  for (const GRPNCH* pair : characters_of(reading)) {
    const char16_t ch = sole_char(*pair);
    if (!ChrUIsAlpha(ch)) continue;
    if (letter_lp(*pair) < min_lp_of_sure_letter) return;
    text += ch;
  }
  if (text.size() < min_recurring_length) return;
  std::set<std::u16string>& alike = words[text.size()];
  std::ranges::transform(text, text.begin(), ChrUConv2Lower);
  alike.insert(text);
  text.front() = ChrUConv2Upper(text.front());
  alike.insert(text);
  std::ranges::transform(text, text.begin(), ChrUConv2Upper);
  alike.insert(text);
}

// Of a worn "T" no more than the stem may be left, and that is a clear "l".
bool is_bare_stem_of(char16_t letter, char16_t read) { return letter == u'T' && is_one_of(read, u"Il1["); }

// Whether the letter may be what was printed there.
bool may_be(char16_t letter, const GRPNCH& read, bool is_first, bool word_is_unknown) {
  const char16_t ch = sole_char(read);
  if (word_is_unknown && is_first && is_bare_stem_of(letter, ch)) return true;
  if (!ChrUIsAlNum(ch)) return false;  // a sign, or an "fi" or "t." in one piece
  if (word_is_unknown) return letter_lp(read) <= max_lp_in_unknown_word;
  return letter_lp(read) <= max_lp_in_known_word &&
         std::ranges::any_of(read.group->choices, [=](const CLASS_CH& choice) { return choice.is(letter); });
}

// What the characters lack of the word, if these are all doubtful and nothing else of a word stands around them.
std::vector<std::size_t> doubtful_differences(std::span<GRPNCH* const> characters, std::size_t first,
                                              std::u16string_view word, bool is_unknown) {
  const auto is_part_of_word = [&](std::size_t at) {
    return at < characters.size() && std::ranges::any_of(characters[at]->choice->get_str(), ChrUIsAlNum);
  };
  if (is_part_of_word(first - 1) || is_part_of_word(first + word.size())) return {};
  std::vector<std::size_t> differences;
  for (std::size_t i = 0; i < word.size(); ++i) {
    const GRPNCH& pair = *characters[first + i];
    if (sole_char(pair) == word[i]) continue;
    if (ChrUConv2Lower(sole_char(pair)) == ChrUConv2Lower(word[i])) return {};
    if (differences.size() == word.size() / letters_per_doubt || !may_be(word[i], pair, i == 0, is_unknown)) return {};
    differences.push_back(first + i);
  }
  return differences;
}

bool mend(WORD_CH& reading, const WordsByLength& words) {
  const std::vector<GRPNCH*> characters = characters_of(reading);
  const bool is_unknown = !reading.from_dictionary();
  for (const auto& [length, of_length] : words) {
    for (std::size_t first = 0; first + length <= characters.size(); ++first) {
      for (const std::u16string& word : of_length) {
        const std::vector<std::size_t> differences = doubtful_differences(characters, first, word, is_unknown);
        if (differences.empty()) continue;
        for (const std::size_t at : differences) {
          GRPNCH& pair = *characters[at];
          pair.choice = &offer_look_alike(*pair.group, {&word[at - first], 1});
        }
        return true;
      }
    }
  }
  return false;
}

}  // namespace

void mend_by_recurring_words(const POLY_BASE_ILIST& regions) {
  WordsByLength words;
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) { add_sure_word(reading, words); });
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    if (mend(reading, words)) reading.setup_str();
  });
}

}  // namespace zelk
