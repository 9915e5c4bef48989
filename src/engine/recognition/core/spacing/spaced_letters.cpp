// In letter-spaced text every letter looks like a word. The narrower gaps of such a run are its kerns.

#include <algorithm>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/word_spaces.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/spacing/path_gaps.h"
#include "host/base/histogram.h"
#include "host/language/character_classes.h"
#include "host/language/drawn_signs.h"

namespace zelk {
namespace {

INT_THRESHOLD spacing_spacedmin{"spacing_spacedmin", 4};  // letters that make a w o r d   l i k e   t h i s

constexpr float kern_fractile = 0.25f;

// The chosen character that starts at the clump, if a space follows it.
std::optional<GRPNCH> lone_char_at(CLUMP* clump) {
  if (!clump || clump->is_space()) return std::nullopt;
  const auto group =
      std::ranges::find_if(clump->groups, [](const CLUMPGRP& own) { return own.flag(CLUMPGRP_FLAGS::optimal); });
  if (!group || !group->end || !group->end->is_space()) return std::nullopt;
  const auto choice =
      std::ranges::find_if(group->choices, [](const CLASS_CH& own) { return own.flag(CLASS_CH_FLAGS::optimal); });
  return choice ? std::optional(GRPNCH{group.get(), choice.get()}) : std::nullopt;
}

std::vector<GRPNCH> lone_chars_from(CLUMP* clump) {
  std::vector<GRPNCH> chars;
  while (const std::optional<GRPNCH> next = lone_char_at(clump)) {
    chars.push_back(*next);
    if (next->group->end->flag({CLUMP_FLAGS::line_end, CLUMP_FLAGS::wide_space})) break;
    clump = next->group->end->next();
  }
  return chars;
}

HISTOGRAM gaps_between(const std::vector<GRPNCH>& chars, int max_gap) {
  HISTOGRAM gaps(0, max_gap);
  for (std::size_t i = 1; i < chars.size(); ++i) gaps.add(chars[i].group->box.left - chars[i - 1].group->box.right);
  return gaps;
}

WordSpaces word_spaces_around(const std::vector<GRPNCH>& chars) {
  const auto ends_line = [](const CLUMP* clump) {
    return !clump || clump->flag({CLUMP_FLAGS::line_end, CLUMP_FLAGS::wide_space});
  };
  CLUMP* first = chars.front().group->start;
  while (!ends_line(first->previous())) first = first->previous();
  CLUMP* last = chars.back().group->start;
  while (!ends_line(last->next())) last = last->next();
  return {*first, *last};
}

bool judge_spaces(const std::vector<GRPNCH>& chars, float kern, SpacingEdit& edit) {
  bool made_space = false;
  for (std::size_t i = 1; i < chars.size(); ++i) {
    const GRPNCH& left = chars[i - 1];
    WORDBRK* run = std::ranges::find(edit.region.wordbrks, left.group->end, &WORDBRK::end_clump).get();
    if (!run || run->words.front()->end_break != run->next()) break;
    made_space |= decide_existing_space(0, kern, {left.choice, left.group, run->words.front()},
                                        {chars[i].choice, chars[i].group, run->next()->words.front()}, edit);
  }
  return made_space;
}

// The cards "♠ A K J 2 ♥ Q J 5" are none, nor are answers such as "1 A 2 C 3 D 4 B 5 10".
bool may_be_spaced_word(const std::vector<GRPNCH>& chars) {
  const auto letters = std::ranges::count_if(chars, [](GRPNCH lone) { return ChrUIsAlpha(lone.choice->get_ch()); });
  return letters >= spacing_spacedmin && 2 * letters >= std::ssize(chars) &&
         std::ranges::none_of(chars, [](GRPNCH lone) { return is_drawn_sign(lone.choice->get_ch()); });
}

}  // namespace

bool fix_spaced_letters(int max_gap, SpacingEdit& edit) {
  if (edit.region.justification == JUSTIFICATION::tabular) return false;
  bool made_space = false;
  for (CLUMP* clump = edit.region.clumps.front(); clump; clump = clump->next()) {
    if (clump->previous() && !clump->previous()->is_space()) continue;
    const std::vector<GRPNCH> chars = lone_chars_from(clump);
    if (chars.empty()) continue;
    clump = chars.back().group->end;
    if (!may_be_spaced_word(chars)) continue;
    const HISTOGRAM gaps = gaps_between(chars, max_gap);
    CLUMP& first = *chars.front().group->start;
    CLUMP& last = *chars.back().group->start;
    if (lists_the_alphabet(first, last) || stand_alone(gaps.mean(), first, last)) continue;
    if (!word_spaces_around(chars).are_like(gaps.mean()))
      made_space |= judge_spaces(chars, gaps.fractile(kern_fractile), edit);
  }
  return made_space;
}

}  // namespace zelk
