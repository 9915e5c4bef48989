// The gaps along a region's chosen words, as all spacing fixes walk them, and the tidying that follows a walk.
#pragma once

#include <optional>
#include <vector>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/word/word_path.h"
#include "engine/recognition/core/spacing/gap_decisions.h"

namespace zelk {

// Empty beyond either end of the reading, and for a word that has been deleted.
PlacedChar char_of(const ChosenWord& chosen, int position);
PlacedChar last_char_of(const ChosenWord& chosen);

// Not deleted, and not on a fixed-pitch line.
bool is_spaced_by_gaps(const ChosenWord& chosen);
bool is_fixed(const WORDGRP& word);

// Between two characters of a word, of which neither is a space.
struct InnerGap {
  int position = 0;   // of `left` in the reading
  PlacedChar before;  // the character before `left`, if any
  PlacedChar left;
  PlacedChar right;  // empty at the end of a line
  bool is_compound_joint = false;
};
// The joints are only marked while spacing_compound_fix is on.
std::vector<InnerGap> inner_gaps(const ChosenWord& chosen);
bool decide_compound_joint(const ChosenWord& chosen, const InnerGap& gap, SpacingEdit& edit);

// Between two words of one line. `before` and `after` are the characters beyond, where they may be judged along.
struct WordGap {
  PlacedChar before;
  PlacedChar left;
  PlacedChar right;
  PlacedChar after;

  bool borders_fixed_word() const { return is_fixed(*left.word) || is_fixed(*right.word); }
  bool is_forced() const;
};
std::optional<WordGap> gap_before_word(const PARA_CH& path, int index);

// Of the gaps within and before a word.
int widest_gap_of(const PARA_CH& path, int index);

// Judges the spaces in a run of single letters against that run's own gaps. True when it made one definite.
bool fix_spaced_letters(int max_gap, SpacingEdit& edit);

// Leaves only the words of a single break, and none of their readings that use a parked candidate.
void finish_spacing_edit(SpacingEdit& edit);

}  // namespace zelk
