#include "engine/model/clump/word_spaces.h"

#include <algorithm>

#include "engine/model/clump/candidate.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

// The mark in "P R E F A C E." makes no longer word of the last letter, nor do the pieces of a broken letter.
bool is_whole_letter(const CLUMP& clump) {
  const CLUMPGRP* group = clump.groups.front();
  const CLASS_CH* choice = group && !group->flag(CLUMPGRP_FLAGS::chopped) ? group->top_nonrej() : nullptr;
  return choice && ChrUIsAlNum(choice->get_ch());
}

}  // namespace

WordSpaces::WordSpaces(CLUMP& first, CLUMP& last) {
  const CLUMP* space_before = nullptr;
  int letters = 0;  // since that space
  for (const CLUMP& clump : ClumpRun(&first, last.next())) {
    if (clump.is_space()) {
      if (letters > 1) add(clump);
      space_before = &clump;
      letters = 0;
    } else if (is_whole_letter(clump) && ++letters == 2 && space_before) {
      add(*space_before);
    }
  }
}

void WordSpaces::add(const CLUMP& space) {
  const int width = space.box.width();
  narrowest_ = widest_ > 0 ? std::min(narrowest_, width) : width;
  widest_ = std::max(widest_, width);
}

bool WordSpaces::are_like(float letter_space) const {
  constexpr float widest_share = 1.25f;
  constexpr float narrowest_share = 0.75f;
  return widest_ > 0 && static_cast<float>(widest_) <= widest_share * letter_space &&
         static_cast<float>(narrowest_) >= narrowest_share * letter_space;
}

bool lists_the_alphabet(const CLUMP& first, const CLUMP& last) {
  constexpr int min_steps = 3;
  int steps = 0;
  char16_t previous = 0;
  for (const CLUMP* clump = &first; clump && clump != last.next(); clump = clump->next()) {
    if (clump->is_space()) continue;
    const char16_t code = is_whole_letter(*clump) ? clump->first_char() : u'\0';
    steps = ChrUIsAlpha(code) && code == previous + 1 ? steps + 1 : 0;
    if (steps == min_steps) return true;
    previous = code;
  }
  return false;
}

bool stand_alone(float letter_space, CLUMP& first, CLUMP& last) {
  constexpr float widest_share = 2;  // of the letters' height; the months of a chart stand three apart
  int height = 0;
  for (const CLUMP& clump : ClumpRun(&first, last.next())) {
    if (!clump.is_space()) height = std::max(height, clump.box.height());
  }
  return letter_space > widest_share * static_cast<float>(height);
}

}  // namespace zelk
