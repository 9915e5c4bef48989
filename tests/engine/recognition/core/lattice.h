// A line of plain boxes with scored choices, and word machines over a few words.
#pragma once

#include <string_view>
#include <vector>

#include "engine/model/choice/choice_order.h"
#include "host/language/word_machine.h"
#include "host/language/word_trie.h"
#include "tests/support/clump_line.h"

namespace zelk::test {

inline constexpr Sublines lattice_lines{.baseline = 30, .x_line = 20, .cap_line = 14, .descender_line = 36};

inline CLASS_CH* offer(CLUMPGRP& group, char16_t ch, int lp) {
  group.segmentation_lp = group.joined_lp = group.broken_lp = 0;
  return insert_choice_into_poset(std::make_unique<CLASS_CH>(ch, CLASSIFIER_NAME::RCOMB, lp), group.choices);
}

// A box for each character, which is its only choice. Spaces part the words.
class Lattice : public ClumpLine {
 public:
  explicit Lattice(std::u16string_view text, CLUMP_SPACE spaces = CLUMP_SPACE::definite)
      : Lattice(text, boxes_for(text), spaces) {}
  Lattice(std::u16string_view text, const std::vector<I2BOX>& boxes, CLUMP_SPACE spaces = CLUMP_SPACE::definite)
      : ClumpLine(pixels_from_boxes(boxes.back().right + 2, 40, boxes), lattice_lines) {
    for (int index = 0; const char16_t ch : text) {
      if (ch != u' ') offer(group(index++), ch, -1000);
    }
    break_words(8, spaces);
  }

  CLUMP* first() { return clumps().front(); }
  CLUMP* end() { return clumps().back(); }

  // The first choices of the word's single clumps, with its inner spaces read as none.
  WORD_CH& give_reading(WORDGRP& of, WordSource source = WordSource::TOPCHOICE, int word_lp = 0) {
    std::vector<GRPNCH> pairs;
    for (CLUMP& at : of.clumps())
      pairs.push_back({at.single_group(), at.is_space() ? at.single_group()->choices.back() : at.first_choice()});
    WORD_CH& reading = *of.hypotheses.emplace_back();
    reading.setup(pairs);
    reading.source = source;
    reading.word_lp = word_lp;
    return reading;
  }

 private:
  static std::vector<I2BOX> boxes_for(std::u16string_view text) {
    std::vector<I2BOX> boxes;
    for (int left = 2; const char16_t ch : text) {
      if (ch != u' ') boxes.emplace_back(left, lattice_lines.x_line, left + 8, lattice_lines.baseline);
      left += 10;
    }
    return boxes;
  }
};

inline void set_up_words(PFSM_FACTORY& factory, const std::vector<std::u16string_view>& words,
                         LANGUAGES language = LANGUAGES::english) {
  std::vector<LexiconEntry> entries;
  for (const std::u16string_view word : words) {
    for (const LexiconEntry& entry : entries_for(word))
      entries.push_back({entry.spelling, entry.flags | EntryFlag::compounds});
  }
  const Dictionary dictionary{language, Lexicon::compile(entries)};
  const Dictionary* const dictionaries[] = {&dictionary};
  factory.setup(language, dictionaries, TRIE(), TRIE());
}

inline std::vector<std::u16string> texts_of(const WORD_CH_LIST& readings) {
  std::vector<std::u16string> texts;
  for (const WORD_CH& reading : readings) texts.push_back(reading.string());
  return texts;
}

}  // namespace zelk::test
