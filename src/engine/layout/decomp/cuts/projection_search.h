// Finds candidate cuts in the valleys of a projection profile: bands between paragraphs and gaps between columns.
#pragma once

#include <optional>
#include <span>

#include "engine/layout/decomp/cuts/cut_field.h"

namespace zelk {

// Indexes into a profile.
struct ProfileValley {
  int left_peak = 0;
  int right_peak = 0;
  CellSpan floor;
};

// The valley that starts or ends at `position`, if its depth is more than `min_depth` of its higher peak. The profile
// repeats its last entry, and `position` is neither the first nor that repeat.
std::optional<ProfileValley> find_profile_valley(std::span<const float> profile, int position, double min_depth);

// The measured cuts of one axis inside `box`, with the profile taken over the extent of `profiled`. A `divisor` above 1
// makes the search more lenient. A valley with a flat floor yields its cuts twice.
RULE_LINE_LIST find_cuts(RunAxis axis, const CutField& field, const I2BOX& box, const I2BOX& profiled, int divisor);

}  // namespace zelk
