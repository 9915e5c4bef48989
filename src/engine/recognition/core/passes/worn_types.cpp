#include "engine/recognition/core/passes/worn_types.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"
#include "host/language/word_machine.h"

namespace zelk {
namespace {

struct WornType {
  char16_t seen;
  char16_t meant;
  auto operator<=>(const WornType&) const = default;
};

// The only one that looks like another letter even in clear print.
constexpr WornType closed_c{u'o', u'c'};
constexpr WornType worn_types[] = {closed_c,     {u'e', u'c'}, {u'e', u'o'}, {u'o', u'e'}, {u's', u'z'}, {u'a', u's'},
                                   {u'e', u's'}, {u'a', u'e'}, {u'e', u'a'}, {u'o', u'a'}, {u'n', u'a'}, {u'a', u'n'},
                                   {u'u', u'd'}, {u'd', u'u'}, {u'm', u'n'}, {u'n', u'm'}, {u'n', u'u'}, {u'u', u'n'},
                                   {u'h', u'b'}, {u'b', u'h'}, {u'n', u'h'}, {u'h', u'n'}, {u'l', u'i'}, {u'i', u'l'}};

// Each multiplies the ways through the dictionaries.
constexpr int most_struck_by_worn_types = 3;

bool is_nothing(char16_t ch) { return ch == null_char || ch == no_space_char; }

// Walks the dictionaries along a reading, some of whose letters may be of worn types.
class WornReading {
 public:
  WornReading(const WORD_CH& reading, std::span<const WornType> types, const PFSM_FACTORY& factory)
      : pairs_(reading.pairs()), types_(types) {
    follow(factory.get_dict_machine(), 0);
  }

  // A character for each of the reading. Empty if it is a word as it stands, or may be several.
  std::u16string_view meant() const {
    return words_.size() == 1 && !is_listed_ ? words_.front() : std::u16string_view{};
  }

 private:
  void follow(const PFSM_HANDLE& machine, int changes) {
    if (!machine.is_set() || is_listed_ || words_.size() > 1) return;
    const std::size_t at = text_.size();
    if (at == pairs_.size()) {
      if (!machine.at_end()) return;
      is_listed_ |= changes == 0;
      words_.push_back(text_);
      return;
    }
    const char16_t read = char_of(pairs_[at]);
    text_ += read;
    follow(is_nothing(read) ? machine : machine.advance(read), changes);
    for (const WornType& type : types_) {
      if (changes == most_struck_by_worn_types || type.seen != read ||
          (type != closed_c && has_clear_shape(*pairs_[at].group)))
        continue;
      text_.back() = type.meant;
      follow(machine.advance(type.meant), changes + 1);
    }
    text_.pop_back();
  }

  std::span<const GRPNCH> pairs_;
  std::span<const WornType> types_;
  std::u16string text_;
  std::vector<std::u16string> words_;
  bool is_listed_ = false;
};

bool may_be_worn(const WORD_CH& reading) {
  constexpr int shortest_word = 4;
  const auto letters =
      std::ranges::count_if(reading.pairs(), [](const GRPNCH& pair) { return ChrUIsAlpha(char_of(pair)); });
  return !reading.from_dictionary() && letters >= shortest_word &&
         std::ranges::none_of(reading.pairs(), [](const GRPNCH& pair) { return char_of(pair) == u' '; });
}

// In clear print, the classifiers know nearly every letter. A foreign "book" is no "bock" there, though it is not
// listed.
bool is_worn(char16_t letter, const CorePage& page) {
  constexpr double max_share_of_known = 0.75;
  int all = 0;
  int known = 0;
  for_each_reading(page.regions, [&](const WORDGRP&, const WORD_CH& reading) {
    for (const GRPNCH& pair : reading.pairs()) {
      if (char_of(pair) != letter) continue;
      const CLASS_CH* first = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
      known += first && first->length() == 1 && ChrUConv2Lower(first->get_ch()) == letter;
      ++all;
    }
  });
  return known < max_share_of_known * all;
}

}  // namespace

void restore_worn_types(const CorePage& page) {
  // A name or a foreign word may differ from a word in just that letter, but not several.
  constexpr std::size_t fewest_words = 4;
  std::vector<WORD_CH*> readings;
  std::map<WornType, std::set<std::u16string>> words;
  for_each_reading(page.regions, [&](const WORDGRP&, WORD_CH& reading) {
    if (!may_be_worn(reading)) return;
    readings.push_back(&reading);
    for (const WornType& type : worn_types) {
      if (!WornReading(reading, {&type, 1}, page.factory).meant().empty()) words[type].insert(reading.string());
    }
  });
  std::vector<WornType> found;
  for (const auto& [type, needing] : words) {
    if (needing.size() >= fewest_words && is_worn(type.meant, page)) found.push_back(type);
  }
  if (found.empty()) return;
  for (WORD_CH* reading : readings) {
    const WornReading word(*reading, found, page.factory);
    const std::u16string_view meant = word.meant();
    for (std::size_t i = 0; i < meant.size(); ++i) {
      if (char_of(reading->pairs()[i]) != meant[i]) read_as(meant.substr(i, 1), reading->pairs()[i], *reading);
    }
  }
}

}  // namespace zelk
