#include "engine/recognition/core/passes/worn_words.h"

#include <algorithm>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/model/clump/candidate.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "engine/recognition/langpack/language_pack.h"
#include "host/language/character_classes.h"
#include "host/language/word_machine.h"

namespace zelk {
namespace {

// A short word has too many neighbours: "Motta" and "Hanan" are no worn "Motto" and "Human".
constexpr int shortest_worn_word = 5;
constexpr int letters_per_worn_one = 5;
// Each multiplies the ways through the dictionaries. Where the spaces of a blurred line are lost, its letters are one
// word, and the search for all that it may be would never end.
constexpr int most_worn_letters = 3;
// A shorter one may be a name: "MULAN" is no worn "MILAN".
constexpr int shortest_capitalised_word = 7;
// For letters that no classifier has offered. Shorter words are spoilt by them more often than mended: "shewn" and
// "visito" may stand as they are, and "kewts" may be anything but "newts".
constexpr int shortest_guessed_word = 7;

constexpr int max_lp_if_offered = -25000;  // one in two: another letter that the classifiers offer may be right
constexpr int max_lp_of_worn = -60000;     // one in five: the ink is like no letter, and any may be right

bool same_letter(char16_t a, char16_t b) { return ChrUConv2Lower(a) == ChrUConv2Lower(b); }
char16_t plain_letter(char16_t letter) { return U2I(letter).base; }

// The letters of a reading, parted at apostrophes. Nothing where other signs stand between them, as in an address or a
// code, or where a hyphen may divide the word.
std::vector<std::vector<GRPNCH*>> words_of_prose(WORD_CH& reading) {
  std::vector<std::vector<GRPNCH*>> words(1);
  bool has_ended = false;
  for (GRPNCH& pair : reading.pairs()) {
    if (!pair.group || !pair.choice || pair.group->is_space()) continue;
    const char16_t ch = char_of(pair);
    if (ChrUIsAlNum(ch)) {
      if (has_ended) return {};
      words.back().push_back(&pair);
    } else if (ch == u'-') {
      return {};
    } else if (is_one_of(ch, u"'’")) {
      words.emplace_back();
    } else {
      has_ended |= !words.front().empty();
    }
  }
  return words;
}

// Walks the dictionaries along the letters, and tries others in place of the worn ones.
class WornWord {
 public:
  WornWord(std::span<GRPNCH* const> letters, const PFSM_FACTORY& factory) : letters_(letters) {
    for (const GRPNCH* letter : letters) read_ += char_of(*letter);
    follow(factory.get_dict_machine(), std::min<int>(std::ssize(letters) / letters_per_worn_one, most_worn_letters),
           true);
  }

  // Empty when it is a word as it stands, or may be several.
  std::u16string_view meant() const {
    if (is_listed_ || may_be_name()) return {};
    if (offered_.empty() && std::ssize(read_) < shortest_guessed_word) return {};
    const std::vector<std::u16string>& words = offered_.empty() ? others_ : offered_;
    return words.size() == 1 ? words.front() : std::u16string_view{};
  }

 private:
  void follow(const PFSM_HANDLE& machine, int worn_letters, bool all_offered) {
    const std::size_t at = text_.size();
    if (at == letters_.size()) {
      if (machine.at_end()) note_word(all_offered);
      return;
    }
    const char16_t read = read_[at];
    follow_letter(machine, read, worn_letters, all_offered);
    if (worn_letters == 0 || !may_be_worn(at)) return;
    for (const char16_t letter : letters_after(machine, ChrUIsUpper(read))) {
      if (letter == read) continue;
      const bool is_offered =
          std::ranges::any_of(letters_[at]->group->choices, [=](const CLASS_CH& choice) { return choice.is(letter); });
      if (is_offered || may_be(letter, at)) follow_letter(machine, letter, worn_letters - 1, all_offered && is_offered);
    }
  }

  // Those of the wanted case come first.
  static std::u16string letters_after(const PFSM_HANDLE& machine, bool wants_capitals) {
    const ADVANCE_HINT next = machine.hint();
    std::u16string letters;
    for (int i = 0; i < next.get_count(); ++i) {
      if (ChrUIsAlpha(next.get_choice(i))) letters += next.get_choice(i);
    }
    std::ranges::stable_partition(letters, [=](char16_t letter) { return ChrUIsUpper(letter) == wants_capitals; });
    return letters;
  }

  void follow_letter(const PFSM_HANDLE& machine, char16_t letter, int worn_letters, bool all_offered) {
    const PFSM_HANDLE next = machine.advance(letter);
    if (!next.is_set()) return;
    text_ += letter;
    follow(next, worn_letters, all_offered);
    text_.pop_back();
  }

  void note_word(bool all_offered) {
    const bool has_same_letters = std::ranges::equal(text_, read_, same_letter, plain_letter, plain_letter);
    // "moment" and "erzahlten" may have been typed so.
    is_listed_ |= text_ == read_ || (has_same_letters && !all_offered);
    std::vector<std::u16string>& words = all_offered ? offered_ : others_;
    const auto is_same = [&](const std::u16string& word) { return std::ranges::equal(word, text_, same_letter); };
    if (std::ranges::none_of(words, is_same)) words.push_back(text_);
  }

  bool may_be_name() const { return std::ssize(read_) < shortest_capitalised_word && ChrUIsUpper(read_[0]); }

  int lp(std::size_t at) const { return LANGPACK::class_seg_lp(*letters_[at]->choice, letters_[at]->group); }

  bool may_be_worn(std::size_t at) const {
    const bool is_number_at_end = ChrUIsDigit(read_[at]) && at + 1 == read_.size();  // "BOLT5" is the fifth
    return lp(at) <= max_lp_if_offered && !is_number_at_end && !letters_[at]->group->has_clear_mark(read_[at]);
  }

  // CSEL has no "ш", and so its score is low, but PCC knows a clear one: "Калашников" is no "Калачников". Only a "Q"
  // that lost its tail is a clear "O".
  bool may_be(char16_t letter, std::size_t at) const {
    const bool may_lack_tail = letter == u'Q' && read_[at] == u'O';
    return lp(at) <= max_lp_of_worn && (may_lack_tail || !letters_[at]->group->is_clear(read_[at]));
  }

  std::span<GRPNCH* const> letters_;
  std::u16string read_;
  std::u16string text_;
  std::vector<std::u16string> offered_;  // words whose every other letter some classifier has seen there
  std::vector<std::u16string> others_;
  bool is_listed_ = false;
};

}  // namespace

void mend_by_dictionaries(const POLY_BASE_ILIST& regions, const PFSM_FACTORY& factory) {
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    if (reading.from_dictionary()) return;
    for (const std::vector<GRPNCH*>& letters : words_of_prose(reading)) {
      if (std::ssize(letters) < shortest_worn_word) continue;
      const WornWord word(letters, factory);
      const std::u16string_view meant = word.meant();
      for (std::size_t i = 0; i < meant.size(); ++i) {
        if (char_of(*letters[i]) != meant[i]) read_as(meant.substr(i, 1), *letters[i], reading);
      }
    }
  });
}

}  // namespace zelk
