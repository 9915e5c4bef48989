// The gaps between clumps, and the space clumps that stand for them.

#include <algorithm>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/candidate.h"

namespace zelk {
namespace {

constexpr int default_space_width = 10;

// The box runs from the right edge of one clump to the left edge of the next and is at least one
// pixel wide. Where the two overlap it covers the overlap: edges at 50 and 47 give 47 to 50, and
// two that meet at 50 give 50 to 51. With no clump after it, or one that starts no further right,
// the default width applies.
I2BOX space_box(const CLUMP& before, const CLUMP* after) {
  int left = before.box.right;
  int right = left + default_space_width;
  if (after && after->box.left > before.box.left) {
    left = std::min(before.box.right, after->box.left);
    right = std::max({int{before.box.right}, int{after->box.left}, left + 1});
  }
  const Sublines& lines = before.sublines;
  // Sublines without height would make an empty box, so the rows of the clump itself stand in.
  if (lines.cap_line == lines.baseline) return {left, before.box.top, right, before.box.bottom};
  return {left, lines.cap_line, right, lines.baseline};
}

// In pixels.
Extent extent_across(const CLUMP& clump, I2COORD slant) {
  // The limits start inverted, so that the first outline replaces both. A clump without chain
  // outlines keeps them, and a gap to it comes out huge.
  Extent whole{max_coordinate, -max_coordinate};
  const double length = slant.length();
  for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
    const Extent own = outline.perp_limits(-slant);
    if (own.empty()) continue;
    whole.low = std::min(whole.low, static_cast<int>(own.low / length));
    whole.high = std::max(whole.high, static_cast<int>(own.high / length));
  }
  return whole;
}

int gap_across(const CLUMP& left, const CLUMP& right, I2COORD slant) {
  return static_cast<int>(extent_across(right, slant).low - extent_across(left, slant).high + 0.5);
}

}  // namespace

std::unique_ptr<CLUMP> CLUMP::space_clump(CLUMP* following, CLUMP_SPACE space) const {
  auto gap = std::make_unique<CLUMP>();
  // Both are set, so that old_space() of a fresh space clump gives the same class as space().
  gap->space_ = gap->old_space_ = space;
  gap->box = space_box(*this, following);
  gap->band_top = gap->box.top;
  gap->band_bottom = gap->box.bottom;

  CLUMPGRP* group = gap->make_clumpgrp(following);
  group->joined_lp = group->broken_lp = group->segmentation_lp = 0;
  group->choices.emplace_back(u' ', CLASSIFIER_NAME::SYSTEM, 0);
  // A definite space can only be read as one. Any other may still turn out to be no space.
  if (space != CLUMP_SPACE::definite) group->choices.emplace_back(no_space_char, CLASSIFIER_NAME::SYSTEM, 0);
  return gap;
}

int CLUMP::italic_gap(const CLUMP& other, I2COORD slant) const {
  if (&other == this) return 0;
  // Either clump may have changed since. When a touching "if" is cut in two, the "i" still has the gap behind the "f",
  // and would be read as a word of its own.
  if (italic_gap_.left != box || italic_gap_.right != other.box || italic_gap_.slant != slant)
    italic_gap_ = {box, other.box, slant, gap_across(*this, other, slant)};
  return italic_gap_.gap;
}

int CLUMP::horz_gap(const CLUMP& other) const {
  if (&other == this) return 0;
  if (box.v_overlap(other.box) < 0) return max_coordinate;
  const I2BOX both = box | other.box;
  // Both profiles cover the rows of the joint box, so an index means the same row in each. Rows
  // without ink keep the extreme values: where only one clump has ink the gap is huge and cannot
  // win against a shared row.
  std::vector<int> rights(both.height() + 1, -max_coordinate);
  std::vector<int> lefts(rights.size(), max_coordinate);
  for (const POLY_STEP& outline : only<POLY_STEP>(outlines))
    outline.right_edge_profile(both.top, both.bottom + 1, rights);
  for (const POLY_STEP& outline : only<POLY_STEP>(other.outlines))
    outline.left_edge_profile(both.top, both.bottom + 1, lefts);
  int gap = max_coordinate;
  for (std::size_t row = 0; row < lefts.size(); ++row) gap = std::min(gap, lefts[row] - rights[row]);
  return gap;
}

int CLUMP::min_approach2(const CLUMP& other, I2COORD* near_this, I2COORD* near_other) const {
  if (&other == this) return 0;
  int least = std::numeric_limits<int>::max();
  for (const POLY_STEP& theirs : only<POLY_STEP>(other.outlines)) {
    for (const POLY_STEP& ours : only<POLY_STEP>(outlines)) {
      I2COORD our_point;
      I2COORD their_point;
      const int distance = ours.min_approach2(theirs, &our_point, &their_point);
      // On a tie the earlier pair stays. The points are written only when a pair is found, so if
      // either clump has no chain outlines they stay as the caller left them, and the result is
      // the greatest int.
      if (distance >= least) continue;
      least = distance;
      if (near_this) *near_this = our_point;
      if (near_other) *near_other = their_point;
    }
  }
  return least;
}

}  // namespace zelk
