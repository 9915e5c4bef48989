// Decides which specks belong to a character by asking whether it reads better as its true self with them or without.

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <utility>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/rects/bucket_grids.h"
#include "engine/geometry/region/region.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/chop/spelling/string_noise.h"
#include "engine/recognition/chop/truth/ground_truth.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// Refines the candidates that check_at_box has marked, in two passes over the region. The first
// tries each outline that remove_noise offers on a copy without it, the second each speck nearby
// on a copy with it; truth_choice_improves classifies the copy and compares how the true character
// reads on both. Only a better copy is carried over to the real clumps. The passes share
// region.noise_clumps, so what the first takes out of one candidate the second may give to
// another.
constexpr CLUMPGRP_FLAGS matches_truth = CLUMPGRP_FLAGS::best_path;
constexpr int decisive_clp = 1024;
constexpr float decisive_width_deviations = 2;

// What a classifier's first rank is worth.
constexpr std::pair<CLASSIFIER_NAME, int> votes_for_first[] = {
    {CLASSIFIER_NAME::CSEL, 3}, {CLASSIFIER_NAME::ZPX, 3}, {CLASSIFIER_NAME::PCC, 2}, {CLASSIFIER_NAME::AMM, 1}};

// Null also when the truth is a reject.
const CLASS_CH* truth_of(const CLUMPGRP& group) {
  const CLASS_CH* truth = group.first_choice_of(CLASSIFIER_NAME::GROUNDTRUTH);
  return truth && !truth->is_reject() ? truth : nullptr;
}

// Both marks are needed: for_each_true_group looks for the flag, truth_of for the choice.
void set_truth(CLUMPGRP& group, const CLASS_CH& truth) {
  group.set_flag(matches_truth);
  insert_choice_into_poset(std::make_unique<CLASS_CH>(CLASSIFIER_NAME::GROUNDTRUTH, unset_score, truth), group.choices);
}

const CLASS_CH* combined_reading(const CLUMPGRP& group, const CLASS_CH& truth) {
  const auto found = std::ranges::find(group.choices, truth);
  return found && found->is_log_prob() ? found.get() : nullptr;
}

int votes_for(const CLASS_CH& truth, const CLUMPGRP& group) {
  int votes = 0;
  for (const CLASS_CH& choice : group.choices) {
    for (const auto& [classifier, worth] : votes_for_first) {
      // First rank at ZPX gives 3, second at CSEL 3 - 1 = 2, and third at AMM 1 - 2 = -1, together
      // 4.
      if (choice.classifier == classifier && choice == truth) votes += worth - choice.rank;
    }
  }
  return votes;
}

// In standard deviations; nothing if the character's width is not known.
std::optional<float> width_error(const CLUMPGRP& group, const CLASS_CH& reading) {
  const FontMeasure expected = font_mgr.ch_width(reading, nullptr);
  if (reading.tag == 0 || expected.mean <= 0 || expected.spread <= 0) return std::nullopt;
  // A width of 30 where 24 is expected with a spread of 3 gives 2.
  return std::abs(static_cast<float>(group.box.width()) - expected.mean) / expected.spread;
}

bool truth_choice_improves(const CLUMPGRP& group, const CLASS_CH& truth, CLUMPGRP& trial, POLY_REGN& region) {
  // The copy's choices stem from the old ink. Those of `group` stay, as they hold the reading to
  // compare with.
  trial.clear_choices();
  trial.set_flag(CLUMPGRP_FLAGS::zpx_asked, false);
  class_mgr.main_classify_group(trial, 0, region);
  langpack.create_comb_chs(trial, 0, LANGPACK::combiner_for_group(trial), region);
  langpack.set_autoseg_lp(trial, region);

  const CLASS_CH* before = combined_reading(group, truth);
  const CLASS_CH* after = combined_reading(trial, truth);
  // Without both readings there is nothing to weigh: the copy wins only if it alone has one.
  if (!after || !before) return after != nullptr;
  if (std::abs(after->clp - before->clp) >= decisive_clp) return after->clp > before->clp;
  // Decides only in the copy's favour; the reverse case goes on to the widths.
  if (before->flag(CLASS_CH_FLAGS::bad_sublines) && !after->flag(CLASS_CH_FLAGS::bad_sublines)) return true;

  const std::optional<float> old_error = width_error(group, *before);
  const std::optional<float> new_error = width_error(trial, *after);
  // Errors of 0.5 and 3 differ by 2.5, so the smaller wins; 0.5 and 2.5 differ by just 2 and leave
  // it to the votes.
  if (old_error && new_error && std::abs(*old_error - *new_error) > decisive_width_deviations)
    return new_error < old_error;
  // A tie leaves the candidate as it is.
  return votes_for(truth, trial) > votes_for(truth, group);
}

// Copies of a candidate's clumps, and the candidate among them.
struct Trial {
  Trial(const CLUMPGRP& original, const POLY_BASE* leave_out) {
    nr_clump_range(original.start, original.clump_count, original.end, 0, leave_out, clumps);
    group = group_between(*clumps.front(), clumps.back());
  }

  CLUMP_LIST clumps;
  CLUMPGRP* group = nullptr;
};

bool refine_noise_outline(CLUMPGRP*& group, const POLY_STEP& outline, const CLASS_CH& truth, POLY_REGN& region) {
  Trial trial(*group, &outline);
  if (!trial.group || !truth_choice_improves(*group, truth, *trial.group, region)) return false;
  // Read now, since the removal may destroy the clumps and the candidate with them.
  CLUMP* const end = group->end;
  CLUMP* first = remove_missing_outlines(trial.clumps, group->start, end, region, region.noise_clumps);
  group = first ? group_between(*first, end) : nullptr;
  // The choices taken over from the trial were made afresh, so the truth has to be put back.
  if (group) set_truth(*group, truth);
  return true;
}

void refine_noise_group(CLUMPGRP& group, POLY_REGN& region) {
  if (!truth_of(group)) return;
  // A copy, because the candidate's choices are replaced while the truth is still in use.
  const CLASS_CH truth = *truth_of(group);
  group.remove_noise(
      [&](CLUMPGRP*& now, POLY_STEP& outline) { return refine_noise_outline(now, outline, truth, region); });
}

// To the nearest of the candidate's clumps.
void add_speck(const CLUMPGRP& group, CLUMP& speck) {
  const auto nearness = [&](const CLUMP& clump) {
    return clump.box.h_overlap(speck.box) + clump.box.v_overlap(speck.box);
  };
  CLUMP* nearest = group.start;
  for (CLUMP& clump : group.clumps()) {
    // A tie stays with the earlier clump.
    if (nearness(clump) > nearness(*nearest)) nearest = &clump;
  }
  for (POLY_BASE& outline : speck.outlines) nearest->add_outline(&outline);
  // Several candidates may share the grown clump, so their boxes are built anew from their clumps.
  for (CLUMP& clump : group.clumps()) {
    for (CLUMPGRP& affected : clump.groups) {
      affected.box = {};
      for (const CLUMP& member : affected.clumps()) affected.box |= member.box;
    }
  }
}

void refine_noise_join(CLUMPGRP& group, const std::vector<CLUMP*>& specks, POLY_REGN& region) {
  if (!truth_of(group)) return;
  const CLASS_CH truth = *truth_of(group);
  for (CLUMP* speck : specks) {
    // An earlier candidate has taken this speck; the grid goes on listing it.
    if (speck->outlines.empty()) continue;
    Trial trial(group, nullptr);
    if (!trial.group) continue;
    add_speck(*trial.group, *speck);
    if (!truth_choice_improves(group, truth, *trial.group, region)) continue;
    add_speck(group, *speck);
    // Emptied but not destroyed, as the grid and `specks` still point to it; refine_noise erases
    // it at the end.
    speck->outlines.clear();
    group.clear_choices();
    copy_poset(*trial.group, group);
    set_truth(group, truth);
  }
}

// Takes its height from the line, not from the candidate. A box from 50 to 80 with a descender
// depth of 8, cap_line at 100 and x_line at 112 reaches from 42 to 92.
I2BOX speck_reach(const CLUMPGRP& group) {
  const Sublines& lines = group.start->sublines;
  return {group.box.left - lines.descender_depth(), lines.cap_line, group.box.right + lines.x_line - lines.cap_line,
          lines.descender_line};
}

// The visit may replace the candidate.
template <class Visit>
void for_each_true_group(POLY_REGN& region, const Visit& visit) {
  for (CLUMP* clump = region.clumps.front(); clump;) {
    CLUMPGRP* group =
        std::ranges::find_if(clump->groups, [](const CLUMPGRP& g) { return g.flag(matches_truth); }).get();
    const bool is_true = group && group->end && !clump->is_space();
    // Steps on before the visit, which may destroy the candidate's clumps.
    clump = is_true ? group->end : clump->next();
    if (is_true) visit(*group);
  }
}

}  // namespace

void refine_noise(POLY_REGN& region) {
  if (!region.region_flag(REGN_FLAGS::fragmented)) {
    for_each_true_group(region, [&](CLUMPGRP& group) { refine_noise_group(group, region); });
  }
  // Filled after the first pass, so that it includes the outlines which that pass set aside.
  CLUMP_GRID specks;
  specks.init(region.noise_clumps);
  for_each_true_group(
      region, [&](CLUMPGRP& group) { refine_noise_join(group, specks.overlapping_boxes(speck_reach(group)), region); });

  region.noise_clumps.erase_if([](const CLUMP& speck) { return speck.outlines.empty(); });
  for (CLUMP& speck : region.noise_clumps) {
    CLUMPGRP& group = *speck.make_clumpgrp();
    class_mgr.main_classify_group(group, 0, region);
    set_truth(group, *CLASS_CH::shared_reject());
  }
}

}  // namespace zelk
