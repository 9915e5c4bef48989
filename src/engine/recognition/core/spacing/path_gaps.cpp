// Finds the characters around the gaps of the chosen words, and puts the word lattice in order after the edits.

#include "engine/recognition/core/spacing/path_gaps.h"

#include <algorithm>
#include <unordered_set>

#include "engine/geometry/region/region.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/word/word_group.h"
#include "engine/recognition/core/spacing/tunables.h"

namespace zelk {
namespace {

bool is_ink(const PlacedChar& letter) { return letter && !letter.group->is_space(); }

// The character at `position`, or if that is a space, the next in the direction. Empty if that is no ink either.
PlacedChar ink_from(const ChosenWord& chosen, int position, int direction) {
  PlacedChar found = char_of(chosen, position);
  if (found && !is_ink(found)) found = char_of(chosen, position + direction);
  return is_ink(found) ? found : PlacedChar{};
}

// By position in the reading: whether a new part of the compound begins there.
std::vector<bool> compound_joints(const WORD_CH& reading) {
  std::vector<bool> joints(reading.grp_count());
  if (!reading.is_compound() || !spacing_compound_fix) return joints;
  std::u16string_view rest = reading.compound_string();
  for (int i = 0; i < reading.grp_count(); ++i) {
    if (reading[i].group->is_space()) continue;
    const std::u16string_view text = reading[i].choice->get_str();
    const std::size_t start = rest.find(text);
    if (start == rest.npos) continue;
    joints[i] = is_one_of(u'|', rest.substr(0, start));
    rest.remove_prefix(start + text.size());
  }
  return joints;
}

bool lies_wholly_before(const CLUMPGRP& next, const CLUMPGRP& group) { return next.box.right <= group.box.left; }

PlacedChar char_before_last(const PARA_CH& path, int index) {
  PlacedChar found = ink_from(path[index], path[index].reading->grp_count() - 2, -1);
  if (!found && index > 0) found = last_char_of(path[index - 1]);
  return is_ink(found) && !is_line_end(found.group->end) && !is_fixed(*found.word) ? found : PlacedChar{};
}

}  // namespace

PlacedChar char_of(const ChosenWord& chosen, int position) {
  if (!chosen.word || !chosen.reading || position < 0 || position >= chosen.reading->grp_count()) return {};
  const GRPNCH& pair = (*chosen.reading)[position];
  return {pair.choice, pair.group, chosen.word};
}

PlacedChar last_char_of(const ChosenWord& chosen) {
  return chosen.reading ? char_of(chosen, chosen.reading->grp_count() - 1) : PlacedChar{};
}

bool is_spaced_by_gaps(const ChosenWord& chosen) {
  return chosen.word && chosen.reading && !on_fixed_pitch_line(*chosen.word);
}

bool is_fixed(const WORDGRP& word) { return word.flag(WORDGRP_FLAGS::fixed); }

std::vector<InnerGap> inner_gaps(const ChosenWord& chosen) {
  std::vector<InnerGap> gaps;
  if (is_fixed(*chosen.word)) return gaps;
  const std::vector<bool> joints = compound_joints(*chosen.reading);
  PlacedChar before;
  for (int position = 0; position + 1 < chosen.reading->grp_count(); ++position) {
    const PlacedChar left = char_of(chosen, position);
    if (!is_ink(left)) continue;
    const PlacedChar next = char_of(chosen, position + 1);
    if (!lies_wholly_before(*next.group, *left.group)) {
      const PlacedChar right = is_line_end(next.group->start) ? PlacedChar{} : ink_from(chosen, position + 1, 1);
      gaps.push_back({position, before, left, right, right && joints[position + (is_ink(next) ? 1 : 2)]});
    }
    before = left;
  }
  return gaps;
}

bool decide_compound_joint(const ChosenWord& chosen, const InnerGap& gap, SpacingEdit& edit) {
  const int right_position = gap.position + (is_ink(char_of(chosen, gap.position + 1)) ? 1 : 2);
  return split_at_compound_boundary(char_of(chosen, gap.position - 1), gap.left, gap.right,
                                    char_of(chosen, right_position + 1), edit);
}

bool WordGap::is_forced() const {
  const CLUMPGRP* space = left.group->end->groups.front();
  return space && space->flag(CLUMPGRP_FLAGS::forced);
}

std::optional<WordGap> gap_before_word(const PARA_CH& path, int index) {
  if (index < 1) return std::nullopt;
  const PlacedChar left = last_char_of(path[index - 1]);
  const PlacedChar right = char_of(path[index], 0);
  if (!is_ink(left) || !is_ink(right) || is_line_end(left.group->end)) return std::nullopt;
  // A run that could not be read may lie between them.
  if (left.group->end->next() != right.group->start) return std::nullopt;
  return WordGap{char_before_last(path, index - 1), left, right, ink_from(path[index], 1, 1)};
}

int widest_gap_of(const PARA_CH& path, int index) {
  const std::optional<WordGap> before = gap_before_word(path, index);
  int widest = before ? before->right.word->box.left - before->left.word->box.right : 0;
  if (is_fixed(*path[index].word)) return widest;
  const std::span<const GRPNCH> pairs = path[index].reading->pairs();
  for (std::size_t i = 1; i < pairs.size(); ++i)
    widest = std::max(widest, pairs[i].group->box.left - pairs[i - 1].group->box.right);
  return widest;
}

void finish_spacing_edit(SpacingEdit& edit) {
  std::unordered_set<const CLUMPGRP*> parked;
  for (const CLUMPGRP& group : edit.parked) parked.insert(&group);
  const auto is_stale = [&](const WORD_CH& reading) {
    return std::ranges::any_of(reading.pairs(), [&](const GRPNCH& pair) { return parked.contains(pair.group); });
  };
  const auto is_long = [](const WORDGRP& word) { return word.last_break != word.first_break; };

  for (ChosenWord& chosen : edit.region.para()) {
    if (chosen.word && (is_long(*chosen.word) || (chosen.reading && is_stale(*chosen.reading)))) chosen = {};
  }
  for (WORDBRK& run : edit.region.wordbrks) {
    run.words.erase_if(is_long);
    for (WORDGRP& word : run.words) {
      word.break_count = 1;
      word.hypotheses.erase_if(is_stale);
      word.read_lattice = 0;
    }
  }
  delete_parked_groups(edit.parked);
}

}  // namespace zelk
