// How font clustering sees a page before it is recognised: as runs of clumps, each read as its likeliest character.
#pragma once

#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "host/language/character_classes.h"

namespace zelk {

struct WordLetter {
  CLUMP* clump = nullptr;
  CLUMPGRP* group = nullptr;
  CLASS_CH* choice = nullptr;

  explicit operator bool() const { return group != nullptr; }
  char16_t ch() const { return choice->get_ch(); }
  bool is_alphanumeric() const { return ChrUIsAlNum(ch()); }
};

// Empty for a space and for a clump without a candidate. One without choices reads as a reject.
inline WordLetter letter_at(CLUMP& clump) {
  CLUMPGRP* group = clump.is_space() ? nullptr : clump.single_group();
  if (!group) return {};
  CLASS_CH* choice = group->top_nonrej_lp();
  return {&clump, group, choice ? choice : CLASS_CH::shared_reject()};
}

inline std::vector<WordLetter> letters_of(const WORDBRK& run) {
  std::vector<WordLetter> letters;
  letters.reserve(run.clump_count);
  for (CLUMP& clump : run.clumps()) {
    if (const WordLetter letter = letter_at(clump)) letters.push_back(letter);
  }
  return letters;
}

// False for the break that closes a region's list.
inline bool has_word(const WORDBRK& run) { return run.first_clump && !run.words.empty(); }

// Calls visit(run, region) for the words of the page in reading order.
template <class Visit>
void for_each_run(const POLY_BASE_ILIST& regions, Visit visit) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (WORDBRK& run : region.wordbrks) {
      if (has_word(run)) visit(run, region);
    }
  }
}

}  // namespace zelk
