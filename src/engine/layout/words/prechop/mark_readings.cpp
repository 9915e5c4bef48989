// What a clump reads as before the words are known, and marks of several clumps.

#include "engine/layout/words/prechop/mark_readings.h"

#include <algorithm>
#include <array>

#include "engine/geometry/region/region.h"
#include "engine/layout/words/clump_gap.h"
#include "engine/model/edit/clump_edit.h"
#include "engine/recognition/chop/group_joiner.h"
#include "engine/recognition/classify/registry.h"
#include "host/base/arithmetic.h"
#include "host/language/character_classes.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// Two marks this alike are a pair, such as quotation marks.
DOUBLE_THRESHOLD pair_size_ratio{"precore_pair_size_ratio", 1.5};

}  // namespace

// No clump gives false, so a neighbour past either end of the region needs no check by the caller.
bool starts_with_any(const CLUMP* clump, std::u16string_view set) {
  return clump && is_one_of(clump->first_char(), set);
}

bool reads(const CLUMP* clump, std::u16string_view set) {
  return clump && clump->first_choice() && clump->first_choice()->is_any_of(set);
}

bool reads_cleanly(const CLUMP* clump, std::u16string_view set) {
  return reads(clump, set) && !clump->first_choice()->flag(CLASS_CH_FLAGS::bad_sublines);
}

bool are_like_sizes(int a, int b) { return approximately_equal(a, b, pair_size_ratio); }

// CSEL and PCC must each put the mark first, at a distance of 20 or less. A classifier without a
// choice counts as unsure.
bool both_classifiers_are_sure_of(const CLUMPGRP& group, char16_t mark) {
  constexpr int max_distance = 20;  // as that of marks in ordinary print
  return std::ranges::all_of(std::array{CLASSIFIER_NAME::CSEL, CLASSIFIER_NAME::PCC}, [&](CLASSIFIER_NAME name) {
    const CLASS_CH* choice = group.first_choice_of(name);
    return choice && choice->is(mark) && choice->distance <= max_distance;
  });
}

// A gap above a third of the x-height will do for a space: at an x-height of 30, a gap of 11
// begins a word and one of 10 does not.
bool begins_word(const CLUMP& tick) {
  const CLUMP* before = tick.previous();
  return !before || before->is_space() || is_one_of(before->first_char(), u",;:([{=") ||
         3 * gap_between(*before, tick) > tick.sublines.x_height();
}

// At an x-height of 30, a gap of 6 is close and one of 7 is not.
bool are_close(const CLUMP& left, const CLUMP& right) {
  constexpr int min_gaps_per_xheight = 5;
  return min_gaps_per_xheight * gap_between(left, right) <= left.sublines.x_height();
}

// `it[count]` is the first clump after the joined ones. The text is set before the join is made
// permanent, since that call takes over the group.
void join_as(std::u16string_view text, CLUMP_IT& it, int count, POLY_REGN& region) {
  std::unique_ptr<CLUMPGRP> joined = it->test_join(it[count]);
  if (!joined) return;
  class_mgr.fake_classify_group(*joined, text, region);
  make_join_permanent(std::move(joined), it);
}

}  // namespace zelk
