// A mark that is taken out of a line may return as a clump of its own, or as a part of the nearest character.

#include "engine/layout/words/noise/punctuation_noise.h"

#include <cstdlib>
#include <limits>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/words/empty_lines.h"
#include "engine/layout/words/noise/region_removal.h"
#include "engine/model/choice/choice_order.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/classify/registry.h"
#include "engine/recognition/langpack/language_pack.h"

namespace zelk {
namespace {

// Log-probabilities of being noise.
INT_THRESHOLD certain_noise{"puncnoise_certain_lp", -1824};      // above it a mark is noise
INT_THRESHOLD possible_noise{"puncnoise_possible_lp", -106579};  // below it a mark is print
// Of a character with and without a mark, the one that fits its line is better; off, the classifiers have a say too.
BOOL_THRESHOLD by_sublines_only{"puncnoise_by_sublines_only", true};

enum class Better { neither, first, second };

// Classifies the candidate as far as that takes. May be null.
const CLASS_CH* reading_of(CLUMPGRP& group, const CLASS_CH* known, POLY_REGN& region) {
  if (!known) {
    group.clear_choices();
    group.set_flag(CLUMPGRP_FLAGS::zpx_asked, false);
    class_mgr.pre_classify_group(group, 0, region);
    langpack.set_preseg_lp(group, region);
    known = group.top_nonrej();
  }
  if (!known || !known->is_reject()) return known;
  class_mgr.pre_classify_group(group, 0, region, true);
  return group.top_nonrej();
}

// Compares a character with a mark and the same without it.
Better choose_group_reading(CLUMPGRP& with, const CLASS_CH* with_top, CLUMPGRP& without, const CLASS_CH* without_top,
                            POLY_REGN& region) {
  constexpr int clear_margin = 10235;
  const CLASS_CH* first = reading_of(with, with_top, region);
  const CLASS_CH* second = reading_of(without, without_top, region);
  if (!second) return Better::neither;

  if (!by_sublines_only) {
    const int lead = first ? langpack.pre_cls_lp(with, *first) - langpack.pre_cls_lp(without, *second) : unset_lp;
    if (std::abs(lead) > clear_margin) return lead > 0 ? Better::first : Better::second;
  }
  const bool first_fits = first && !first->flag(CLASS_CH_FLAGS::bad_sublines);
  const bool second_fits = !second->flag(CLASS_CH_FLAGS::bad_sublines);
  if (first_fits != second_fits) return first_fits ? Better::first : Better::second;
  return !by_sublines_only && LANGPACK::fragnoise_lp() >= possible_noise ? Better::second : Better::neither;
}

// A clump like this one that shares its outlines, but for one.
std::unique_ptr<CLUMP> trial_copy(const CLUMP& clump, const POLY_BASE* leave_out) {
  auto copy = std::make_unique<CLUMP>(clump);
  for (POLY_BASE& outline : clump.outlines) {
    if (&outline != leave_out) copy->add_outline(&outline);
  }
  return copy;
}

void take_reading(CLUMPGRP& group, const CLUMPGRP& trial) {
  group.box = trial.box;
  group.clear_choices();
  copy_poset(trial, group);
}

// Cuts the outline off, into `removed`, if the character reads better without it.
bool fragment_outline_test(CLUMPGRP& group, POLY_STEP& outline, POLY_REGN& region, CLUMP_LIST& removed) {
  CLUMP& clump = *group.start;
  const std::unique_ptr<CLUMP> trial = trial_copy(clump, &outline);
  CLUMPGRP& without = *trial->make_clumpgrp();
  if (choose_group_reading(group, group.top_choice, without, nullptr, region) != Better::second) return false;

  clump.outlines.erase(&outline);
  clump.recompute_box();
  take_reading(group, without);
  removed.emplace_back(clump)->add_outline(&outline);
  return true;
}

bool merge_fragment_into_clump(CLUMP& target, CLUMP& fragment, POLY_REGN& region) {
  CLUMPGRP* group = target.single_group();
  if (!group) return false;
  const std::unique_ptr<CLUMP> trial = trial_copy(target, nullptr);
  for (POLY_BASE& outline : fragment.outlines) trial->add_outline(&outline);
  CLUMPGRP& with = *trial->make_clumpgrp();
  if (choose_group_reading(with, nullptr, *group, group->top_nonrej(), region) != Better::first) return false;

  target.add_outlines(fragment.outlines);
  take_reading(*group, with);
  return true;
}

struct Neighbours {
  CLUMP* left;
  CLUMP* right;
};

void place_fragment(std::unique_ptr<CLUMP> fragment, Neighbours beside, POLY_REGN& region) {
  const auto gap_to = [&](const CLUMP* other) {
    return other ? -fragment->box.h_overlap(other->box) : std::numeric_limits<int>::max();
  };
  const auto merges_with = [&](CLUMP* near, const CLUMP* far) {
    return near && gap_to(near) <= gap_to(far) && merge_fragment_into_clump(*near, *fragment, region);
  };
  if (!merges_with(beside.left, beside.right) && !merges_with(beside.right, beside.left)) {
    region.noise_clumps.push_back(std::move(fragment));
  }
}

// Whether an outline that was cut off the character in `source` is a mark in its own right.
bool stands_alone(CLUMP& fragment, const I2BOX& source, POLY_REGN& region) {
  class_mgr.pre_classify_group(*fragment.make_clumpgrp(), 0, region);
  const int noise = LANGPACK::puncnoise_lp();
  return noise <= possible_noise || (noise <= certain_noise && source.width() > 2 * fragment.box.h_overlap(source));
}

bool is_dust(const CLUMP& clump, int max_outline, double dot_size) {
  const int outlines = clump.outlines.size();
  const double dot_area = dot_size * dot_size;
  return outlines > 1 && max_outline < static_cast<int>(dot_area / 2) &&
         std::abs(clump.area()) / outlines < static_cast<int>(dot_area / 4);
}

void clean_clump(CLUMP& clump, BK_LINE& line, POLY_REGN& region) {
  CLUMPGRP* group = clump.single_group();
  if (!group) return;
  const Neighbours beside{clump.previous(), clump.next()};
  CLUMP_LIST removed;
  const auto cut_off = [&](CLUMPGRP*& owner, POLY_STEP& outline) {
    return fragment_outline_test(*owner, outline, region, removed);
  };
  if (LANGPACK::puncnoise_lp() > certain_noise || is_dust(clump, group->remove_noise(cut_off), region.dot_size)) {
    removed.push_back(line.remove_clump(&clump));
  }

  const I2BOX source = clump.box;
  while (std::unique_ptr<CLUMP> fragment = removed.pop_front()) {
    if (fragment->groups.empty() && stands_alone(*fragment, source, region)) {
      line.add_clump(std::move(fragment));
    } else {
      place_fragment(std::move(fragment), beside, region);
    }
  }
}

}  // namespace

void remove_punctuation_noise(POLY_BASE_ILIST& regions) {
  delete_regions_if(regions, [](POLY_REGN& region) {
    if (region.region_flag(REGN_FLAGS::fragmented)) return false;
    for (BK_LINE& line : bk_lines(region.textlines)) {
      for (CLUMP* clump : line.clumps.pointers()) clean_clump(*clump, line, region);
    }
    delete_empty_lines(region);
    return region.textlines.empty();
  });
}

}  // namespace zelk
