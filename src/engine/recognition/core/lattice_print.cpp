/*
 * Folds the candidates of a word, the languages and the addresses of the records into one 64-bit
 * number, and rebuilds the list of readings from their slots. The number depends on the order of
 * what is added and on where the records lie in memory, so it can only be compared while the same
 * records live on.
 */
#include "engine/recognition/core/lattice_print.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

class Print {
 public:
  void add(std::uint64_t value) {
    constexpr std::uint64_t odd_factor = 0x9E3779B97F4A7C15;
    // Multiplying carries a difference only towards the higher bits, so the shift below brings it
    // back to the lower ones before the next value is added.
    value_ = (value_ ^ value) * odd_factor;
    value_ ^= value_ >> 32;
  }
  void add(const void* record) { add(reinterpret_cast<std::uintptr_t>(record)); }
  void add(std::int32_t high, std::int32_t low) {
    // Going through the unsigned type keeps a negative low half from overwriting the high one with
    // its sign.
    add(std::uint64_t{static_cast<std::uint32_t>(high)} << 32 | static_cast<std::uint32_t>(low));
  }

  std::uint64_t value() const { return std::max<std::uint64_t>(value_, 1); }

 private:
  std::uint64_t value_ = 0;
};

void add_choice(const CLASS_CH& choice, Print& print) {
  print.add(&choice);
  print.add(choice.is_log_prob() ? choice.clp : choice.distance, static_cast<int>(choice.classifier));
  print.add(choice.flag(CLASS_CH_FLAGS::duplicate), choice.flag(CLASS_CH_FLAGS::chop_tried));
  for (const char16_t ch : choice.get_str()) print.add(ch);
}

}  // namespace

std::uint64_t lattice_print(const WORDGRP& word, const POLY_REGN& region, std::optional<LANGUAGES> dictionaries) {
  const auto number = [](std::optional<LANGUAGES> language) { return language ? number_of(*language) : -1; };
  Print print;
  print.add(number(dictionaries), number(region.language));
  for (const CLUMP& clump : word.clumps()) {
    print.add(&clump);
    print.add(static_cast<int>(clump.space()), clump.flag(CLUMP_FLAGS::line_end));
    for (const CLUMPGRP& group : clump.groups) {
      print.add(&group);
      print.add(group.end);
      print.add(group.weight, group.segmentation_lp);
      print.add(group.joined_lp, group.broken_lp);
      for (const CLASS_CH& choice : group.choices) add_choice(choice, print);
    }
  }
  return print.value();
}

void refile_readings(WORDGRP& word, WordPoset& slots) {
  using enum WordPoset::Slot;
  // Must come first, as the slots are found among the readings that the word still holds.
  LANGPACK::collect_word_poset(word, slots);
  WORD_CH_LIST filed;
  for (const auto slot :
       {alphabetic, dictionary, second_dictionary, top_choice, second_top_choice, viterbi, second_viterbi, capitals}) {
    if (!slots[slot]) continue;
    slots[slot]->noise_lp = 0;
    insert_word_into_poset(take_from_list(slots[slot]), filed);
  }
  // By now the readings with a slot have moved to `filed`; what is cleared here are those without
  // one.
  word.hypotheses.clear();
  word.hypotheses.splice_back(filed);
}

}  // namespace zelk
