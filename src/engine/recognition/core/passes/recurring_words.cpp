#include "engine/recognition/core/passes/recurring_words.h"

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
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

std::u16string text_of(std::span<GRPNCH* const> characters) {
  std::u16string text;
  for (const GRPNCH* pair : characters) text += sole_char(*pair);
  return text;
}

// The parts of a reading between its signs.
std::vector<std::span<GRPNCH* const>> words_of(std::span<GRPNCH* const> characters) {
  const auto is_sign = [](const GRPNCH* pair) { return std::ranges::none_of(pair->choice->get_str(), ChrUIsAlNum); };
  std::vector<std::span<GRPNCH* const>> words;
  for (auto first = characters.begin(); first != characters.end();) {
    const auto end = std::find_if(first, characters.end(), is_sign);
    if (first != end) words.emplace_back(first, end);
    first = std::find_if_not(end, characters.end(), is_sign);
  }
  return words;
}

struct SureWords {
  std::map<std::size_t, std::set<std::u16string>> listed;  // by length; in small letters, capitalised and in capitals
  std::set<std::u16string> clear;                          // any whose letters are beyond doubt, as they stand
};

void add_sure_words(WORD_CH& reading, SureWords& words) {
  const std::vector<GRPNCH*> characters = characters_of(reading);
  for (const std::span<GRPNCH* const> word : words_of(characters)) {
    if (std::ranges::all_of(word, [](const GRPNCH* pair) { return letter_lp(*pair) > max_lp_in_unknown_word; }))
      words.clear.insert(text_of(word));
  }
  if (!reading.from_dictionary() || reading.word_lp < min_lp_of_sure_word) return;
  std::u16string text;
  for (const GRPNCH* pair : characters) {
    const char16_t ch = sole_char(*pair);
    if (!ChrUIsAlpha(ch)) continue;
    if (letter_lp(*pair) < min_lp_of_sure_letter) return;
    text += ch;
  }
  if (text.size() < min_recurring_length) return;
  std::set<std::u16string>& alike = words.listed[text.size()];
  std::ranges::transform(text, text.begin(), ChrUConv2Lower);
  alike.insert(text);
  text.front() = ChrUConv2Upper(text.front());
  alike.insert(text);
  std::ranges::transform(text, text.begin(), ChrUConv2Upper);
  alike.insert(text);
}

// Of a worn "T" no more than the stem may be left, and that is a clear "l".
bool is_bare_stem(char16_t read) { return is_one_of(read, u"Il1"); }
bool is_bare_stem_of(char16_t letter, char16_t read) { return letter == u'T' && is_bare_stem(read); }

// Whether the letter may be what was printed there.
bool may_be(char16_t letter, const GRPNCH& read, bool word_is_unknown) {
  const char16_t ch = sole_char(read);
  return ChrUIsAlNum(ch) &&                  // no "fi" or "t." in one piece
         !read.group->has_clear_mark(ch) &&  // beside "ADRIAN", "ADRIÁN" is another
         letter_lp(read) <= (word_is_unknown ? max_lp_in_unknown_word : max_lp_in_known_word) &&
         (ChrUIsDigit(ch) ||  // hardly right before letters
          std::ranges::any_of(read.group->choices, [=](const CLASS_CH& choice) { return choice.is(letter); }));
}

// Whether all that the characters lack of the word is in doubt.
bool may_be(std::u16string_view word, std::span<GRPNCH* const> characters, bool is_unknown) {
  std::size_t differences = 0;
  for (std::size_t i = 0; i < word.size(); ++i) {
    const char16_t ch = sole_char(*characters[i]);
    if (ch == word[i]) continue;
    if (ChrUConv2Lower(ch) == ChrUConv2Lower(word[i]) || ++differences > word.size() / letters_per_doubt) return false;
    if (is_unknown && i == 0 && is_bare_stem_of(word[i], ch)) continue;
    // "BOLT5" is the fifth, and not several.
    if (ChrUIsDigit(ch) && i + 1 == word.size()) return false;
    if (!may_be(word[i], *characters[i], is_unknown)) return false;
  }
  return differences > 0;
}

// Leaves names alone that differ in a letter, as "Hansen" and "Hanson": what the page shows clearly, too, is a word of
// its own, and where two words fit, nothing tells which is meant.
void mend(std::span<GRPNCH* const> characters, const SureWords& words, bool is_unknown, WORD_CH& reading) {
  const std::u16string text = text_of(characters);
  const bool is_clear = words.clear.contains(text);
  if (is_clear && !is_bare_stem(text.front())) return;
  const auto alike = words.listed.find(text.size());
  if (alike == words.listed.end() || alike->second.contains(text)) return;
  const auto fits = [&](std::u16string_view word) { return may_be(word, characters, is_unknown); };
  const auto found = std::ranges::find_if(alike->second, fits);
  if (found == alike->second.end()) return;
  const auto is_another = [&](std::u16string_view word) {
    return !std::ranges::equal(word, *found, {}, ChrUConv2Lower, ChrUConv2Lower) && fits(word);
  };
  if (std::any_of(std::next(found), alike->second.end(), is_another)) return;
  if (is_clear && !is_bare_stem_of(found->front(), text.front())) return;
  for (std::size_t i = 0; i < found->size(); ++i) {
    if (text[i] != (*found)[i]) read_as({&(*found)[i], 1}, *characters[i], reading);
  }
}

}  // namespace

void mend_by_recurring_words(const POLY_BASE_ILIST& regions) {
  SureWords words;
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) { add_sure_words(reading, words); });
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const bool is_unknown = !reading.from_dictionary();
    const std::vector<GRPNCH*> characters = characters_of(reading);
    for (const std::span<GRPNCH* const> word : words_of(characters)) mend(word, words, is_unknown, reading);
  });
}

}  // namespace zelk
