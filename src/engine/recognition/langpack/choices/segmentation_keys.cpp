// The keys that describe a candidate's pieces, gaps and width.

#include <algorithm>
#include <cmath>

#include "engine/geometry/region/region.h"
#include "engine/model/edit/space_edits.h"
#include "engine/model/font/font_manager.h"
#include "engine/recognition/chop/separation_chopper.h"
#include "engine/recognition/langpack/feature_keys.h"
#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/tunables.h"

namespace zelk {
namespace {

// Measures the gap to the next letter along its slant.
INT_THRESHOLD langpack_prebroken_italic{"langpack_prebroken_italic", 0};

// In halves of the usual gap between letters.
int gap_class(int gap, float kern) {
  // With a kern of 6, gaps of 1, 3, 6 and 9 give classes 0, 1, 2 and 3. Overlaps, which are
  // negative, end in 0 and anything wider in 3. A kern below 2 counts as 2, which also rules out
  // dividing by zero.
  return static_cast<int>(std::clamp(2.0f * static_cast<float>(gap) / std::max(2.0f, kern) + 0.5f, 0.0f, 3.0f));
}

// What the gap at either end of a word counts as.
int open_gap(const POLY_REGN& region) { return static_cast<int>(region.xheight); }

// Takes null as well, so callers can pass on a neighbour that may not exist.
const CLUMPGRP* unless_space(const CLUMPGRP* group) { return group && !group->is_space() ? group : nullptr; }

const CLUMPGRP* ink_before(const CLUMPGRP& group) {
  return unless_space(CLUMPGRP::single_group(group.start->ending_groups()));
}

const CLUMPGRP* ink_after(const CLUMPGRP& group) {
  return group.end ? unless_space(group.end->single_group()) : nullptr;
}

int left_gap(const CLUMPGRP& group, const POLY_REGN& region) {
  const CLUMPGRP* before = ink_before(group);
  // Overlapping boxes give a negative gap here, which gap_class turns into 0.
  return before ? group.box.left - before->box.right : open_gap(region);
}

int gap_to_end_clump(const CLUMPGRP& group, const POLY_REGN& region) {
  // Measures to the next clump, whatever candidates begin there, while candidate_gap_class
  // measures to the candidate that follows. Only this one cuts overlaps off at 0 itself.
  return group.end && !group.end->is_space() ? std::max(0, group.end->box.left - group.box.right) : open_gap(region);
}

int clump_gap_class(const CLUMPGRP& group, const POLY_REGN& region) {
  // The smaller side decides. At the end of a word the open side counts as a whole x-height, so
  // usually the real neighbour sets the class.
  return gap_class(std::min(left_gap(group, region), gap_to_end_clump(group, region)), region.kern_gap);
}

int candidate_gap_class(const CLUMPGRP& group, const POLY_REGN& region) {
  const CLUMPGRP* after = ink_after(group);
  const int right_gap = after ? after->box.left - group.box.right : open_gap(region);
  return gap_class(std::min(left_gap(group, region), right_gap), region.kern_gap);
}

int font_gap_class(const CLUMPGRP& group, int font, const POLY_REGN& region) {
  const CLUMPGRP* before = ink_before(group);
  const CLUMPGRP* after = ink_after(group);
  // Both neighbours are taken to be in the candidate's own font.
  const int left = before ? italic_or_normal_gap(*before, font, group, font) : open_gap(region);
  const int right = after ? italic_or_normal_gap(group, font, *after, font) : open_gap(region);
  const float kern = font_mgr.get_kern_size(font).mean;
  // A font with a mean kern of 0 has nothing to compare with, so the region's usual gap stands in.
  return gap_class(std::min(left, right), kern != 0 ? kern : region.kern_gap);
}

bool has_inner_gap(const CLUMPGRP& group) {
  const CLUMP* previous = nullptr;
  for (const CLUMP& clump : group.clumps()) {
    // Only clumps next to each other in order are compared, and boxes that just touch leave no
    // gap.
    if (previous && previous->box.right < clump.box.left) return true;
    previous = &clump;
  }
  return false;
}

int piece_class(const CLUMPGRP& group) {
  enum { one_piece, one_chop, several_chops, loose_pieces };
  // Chops go before gaps: a candidate with one strong chop is one_chop even if its pieces also lie
  // apart.
  if (group.strong_chops > 0) return group.strong_chops == 1 ? one_chop : several_chops;
  return has_inner_gap(group) ? loose_pieces : one_piece;
}

// How far the candidate is wider than its class is in any font.
int excess_width_class(const CLASS_CH& choice, const CLUMPGRP& group, const POLY_REGN& region, const LANGPACK& model) {
  constexpr float deviations_per_class = 0.75f;
  const int index = model.ch_to_index(choice);
  // A character the tables do not know, or one whose width never varied, counts as not too wide.
  if (!model.tables().has_class(index)) return 0;
  // The widths are stored one place further on than the class index.
  const ClassWidth& usual = model.tables().widths[index + 1];
  if (usual.sd == 0) return 0;
  const float width = static_cast<float>(group.box.width()) / (region.xheight > 0 ? region.xheight : 1);
  // Classes 1, 2 and 3 begin at 1.5, 2.25 and 3 deviations above the mean. With a mean of 1.0 and
  // a deviation of 0.1, a width of 1.2 x-heights is 2 deviations over, so excess is about 1.67 and
  // the class 1.
  const float excess = ((width - usual.mean) / usual.sd - deviations_per_class) / deviations_per_class;
  return excess > 0 ? static_cast<int>(std::min(excess, 3.0f)) : 0;
}

// Odd when too wide for the font, even when too narrow.
int width_class(const CLUMPGRP& group, FontMeasure expected) {
  const float excess = static_cast<float>(group.box.width()) - expected.mean;
  int steps = 0;
  // Each limit reached adds a step. With a mean of 20 and a spread of 2, a width of 26 is 3
  // deviations over, so 2 steps and class 3, while a width of 14 gives class 4. The classes run
  // from 0 to 6.
  for (const float deviations : {1.5f, 2.5f, 3.5f}) steps += std::abs(excess) >= deviations * expected.spread;
  return steps > 0 && excess > 0 ? 2 * steps - 1 : 2 * steps;
}

bool join_offered(const CLUMPGRP& group) { return group.flag(CLUMPGRP_FLAGS::join_offered); }
bool combined(const CLUMPGRP& group) { return group.flag(CLUMPGRP_FLAGS::combined); }
bool bad_sublines(const CLUMPGRP* group) { return group && group->flag(CLUMPGRP_FLAGS::bad_sublines); }
bool fragment(const CLUMPGRP* group) { return group && group->flag(CLUMPGRP_FLAGS::pcc_fragment); }
bool splitty(const POLY_REGN& region) { return region.chop_fraction > langpack_splittiness_thr1; }
bool joiny(const POLY_REGN& region) { return region.join_fraction > langpack_joininess_thr1; }

// Beyond the end of a line there is a space that everyone is sure of.
Agreement seg_agreement(const CLUMPGRP* group) {
  return group ? agreement_on(*group->top_seg_ch(), *group)
               : Agreement{.csel = Agreement::first_rank, .zpx = Agreement::first_rank};
}

}  // namespace

const CLASS_CH& judged_choice(const CLUMPGRP& group) {
  // The top choice comes first, then the head of the list, and for an empty list the shared
  // reject, so there is always something to refer to. The reference is to the group's own choice,
  // and must not outlive its removal.
  if (group.top_choice) return *group.top_choice;
  return group.choices.empty() ? *CLASS_CH::shared_reject() : *group.choices.front();
}

int fixed_pitch_kcon(const CLASS_CH& choice, const CLUMPGRP& group) {
  // Stands in the key for the AMM level when the group has no AMM segmentation.
  constexpr int without_amm = 5;
  return group.flag(CLUMPGRP_FLAGS::amm_segmented) ? agreement_on(choice, group).amm : without_amm;
}

int prejoined_kcon(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN& region, const LANGPACK& model) {
  const Agreement levels = agreement_on(choice, group);
  // The values must stay in the order of prejoined_dims, as each is packed by its position. The
  // same holds for the other keys below.
  return pack_key(prejoined_dims, {levels.csel, levels.zpx, clump_gap_class(group, region), piece_class(group),
                                   excess_width_class(choice, group, region, model), join_offered(group),
                                   bad_sublines(&group), test_for_sep_chop(group)});
}

int prebroken_kcon(const CLUMPGRP* group, const CLUMPGRP* next, const POLY_REGN& region) {
  // Either side may be null. A missing left side counts as an open gap, and seg_agreement answers
  // for whichever is missing.
  int gap = group ? gap_to_end_clump(*group, region) : open_gap(region);
  if (langpack_prebroken_italic && unless_space(group) && unless_space(next)) {
    // The larger gap wins, so measuring along the slant can widen the gap but never close it. By
    // default this is switched off.
    gap = std::max(gap, group->start->italic_gap(*next->start, group->start->evaluate_italic_vect()));
  }
  const Agreement left = seg_agreement(group);
  const Agreement right = seg_agreement(next);
  return pack_key(prebroken_dims, {left.csel, left.zpx, right.csel, right.zpx, gap_class(gap, region.kern_gap),
                                   fragment(group), fragment(next), bad_sublines(group), bad_sublines(next)});
}

int p1joined_kcon(const CLASS_CH& choice, CLUMPGRP& group) {
  // Three or more strong chops share one class, which keeps the value within its dimension.
  return pack_key(p1joined_dims, {agreement_on(choice, group).pcc, std::min<int>(group.strong_chops, 3),
                                  join_offered(group), bad_sublines(&group), test_for_sep_chop(group)});
}

int p1broken_kcon(const CLASS_CH& choice, const CLUMPGRP& group, const POLY_REGN& region) {
  return pack_key(p1broken_dims, {agreement_on(choice, group).pcc, clump_gap_class(group, region), fragment(&group),
                                  bad_sublines(&group)});
}

int vpjoined_kcon(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN& region) {
  // splitty and joiny describe the whole region, so they are equal for all its candidates and only
  // shift the key between regions with many chops or joins and those with few.
  return pack_key(vpjoined_dims,
                  {agreement_on(choice, group).zpx, piece_class(group), join_offered(group), bad_sublines(&group),
                   combined(group), splitty(region), joiny(region), test_for_sep_chop(group)});
}

int ammjoined_kcon(const CLASS_CH& choice, CLUMPGRP& group, const POLY_REGN& region) {
  // The same key as vpjoined_kcon with the AMM level added after that of ZPX.
  const Agreement levels = agreement_on(choice, group);
  return pack_key(ammjoined_dims,
                  {levels.zpx, levels.amm, piece_class(group), join_offered(group), bad_sublines(&group),
                   combined(group), splitty(region), joiny(region), test_for_sep_chop(group)});
}

int vpbroken_kcon(const CLASS_CH& choice, const CLUMPGRP& group, const POLY_REGN& region) {
  // Unlike p1broken_kcon this measures to the following candidate rather than to the next clump,
  // and it adds the state of the region.
  return pack_key(vpbroken_dims, {agreement_on(choice, group).zpx, candidate_gap_class(group, region), fragment(&group),
                                  bad_sublines(&group), combined(group), splitty(region), joiny(region)});
}

int ammbroken_kcon(const CLASS_CH& choice, const CLUMPGRP& group, const POLY_REGN& region) {
  const Agreement levels = agreement_on(choice, group);
  return pack_key(ammbroken_dims, {levels.zpx, levels.amm, candidate_gap_class(group, region), fragment(&group),
                                   bad_sublines(&group), combined(group), splitty(region), joiny(region)});
}

int wseg_kcon(const CLASS_CH& choice, const CLUMPGRP& group, int font, FontMeasure width, const POLY_REGN& region) {
  // The bad_sublines flag is read from the choice here, not from the group as in the other keys,
  // so two readings of the same ink can get different keys.
  return pack_key(wseg_dims, {width_class(group, width), font_gap_class(group, font, region), piece_class(group),
                              join_offered(group), choice.flag(CLASS_CH_FLAGS::bad_sublines), combined(group)});
}

}  // namespace zelk
