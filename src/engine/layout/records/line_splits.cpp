// Splits a text line that turns out to be two: side by side at different levels, or one above the other.

#include <algorithm>
#include <cmath>

#include "engine/layout/records/clump_heights.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/line_tunables.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

constexpr int step_sample_size = 5;
// With a mean height of 30, a mark 15 high below the line is no second row, but one 16 high is.
constexpr double second_row_min_height = 0.5;  // In mean heights.

// Both records index their profiles from their own left edge, so the columns are shifted: with
// `from` starting at 100 and `to` covering 300 to 399, entries 200 to 299 are copied. If `from`
// has no profiles, those of `to` stay empty.
void copy_profiles(const BK_LINE& from, BK_LINE& to) {
  const int begin = to.left - from.left;
  const int end = to.right + 1 - from.left;
  if (begin < 0 || end > from.profile_len()) return;
  to.coverage_profile.assign(from.coverage_profile.begin() + begin, from.coverage_profile.begin() + end);
  to.edge_profile.assign(from.edge_profile.begin() + begin, from.edge_profile.begin() + end);
}

// Hands over all that goes with the clumps that `to` has taken from the right end of `from`.
void move_belongings(BK_LINE& from, BK_LINE& to) {
  // The clumps must have moved already, since `to.left` marks the cut.
  const auto right_of_cut = [&](const auto& record) { return record.box.left >= to.left; };
  to.aside_flat = from.aside_flat.extract_if(right_of_cut);
  to.aside_odd = from.aside_odd.extract_if(right_of_cut);
  to.words = from.words.extract_if(right_of_cut);
  // Cuts are parted at the middle of the gap, so `from.right` must already have shrunk to the
  // clumps that stay.
  to.fp_chops = from.fp_chops.extract_if([&](const FP_CHOP& cut) { return cut.x >= (to.left + from.right) / 2; });
  for (const BK_WORD& word : from.height_words) to.height_words.push_back(word.copy());
  to.baseboxes = from.baseboxes.extract_if([&](const BASEBOX& box) { return box.clump->blocking_line == &to; });
  copy_profiles(from, to);
}

bool is_tall_enough(const CLUMP& clump, int min_height) { return band_height(clump) >= min_height; }

// How far the first few clumps in one direction stand above the bottom line.
HISTOGRAM sample_levels(const BK_LINE& line, const CLUMP* clump, CLUMP* (CLUMP::*step)() const, int min_height) {
  const int range = static_cast<int>(line.mean_height);
  HISTOGRAM levels(-range, range);
  for (int taken = 0; clump && taken < step_sample_size; clump = (clump->*step)()) {
    if (!is_tall_enough(*clump, min_height)) continue;
    // Positive above the line, as y grows downwards: a bottom at 94 under a line at 100 counts as
    // 6.
    levels.add(static_cast<int>(line.bottom_at(clump->box.left) - clump->band_bottom + 0.5));
    ++taken;
  }
  return levels;
}

// Scatter on one side counts as much as a difference between the medians. With a mean height of 40
// and a tolerance of 0.375, either must exceed 15 pixels.
bool bottom_steps(const BK_LINE& line, const CLUMP* last_before, const CLUMP* first_after, int min_height) {
  const HISTOGRAM before = sample_levels(line, last_before, &CLUMP::previous, min_height);
  const HISTOGRAM after = sample_levels(line, first_after, &CLUMP::next, min_height);
  if (before.total_count() < 2 || after.total_count() < 2) return false;
  const float unevenness = std::max({std::abs(before.median() - after.median()), before.sd(), after.sd()});
  return unevenness > bkline_step_tolerance * line.mean_height;
}

// Low clumps are passed over, so a gap may span them. The last clump is never the answer:
// bottom_steps needs two samples on each side.
CLUMP* first_clump_after_step(BK_LINE& line, int gap, int min_height) {
  if (line.clumps.empty()) return nullptr;
  const CLUMP* previous = line.clumps.front();
  const CLUMP* earlier = nullptr;
  for (CLUMP* clump = previous->next(); clump && clump->next(); clump = clump->next()) {
    if (!is_tall_enough(*clump, min_height)) continue;

    const int gap_before = clump->box.left - previous->box.right;
    const bool wider_than_next = gap_before > clump->next()->box.left - clump->box.right;
    if (wider_than_next && gap_before > gap) {
      if (bottom_steps(line, previous, clump, min_height)) return clump;
    } else if (wider_than_next && earlier) {
      // A speck in the middle of a wide gap makes two narrow ones of it.
      if (clump->box.left - earlier->box.right - previous->box.width() <= gap) {
        previous = clump;
        continue;
      }
      // With a gap of 40, a speck from 130 to 136 between clumps ending at 100 and starting at 165
      // leaves 59 blank columns, enough for a split. The speck stays with the left part but is
      // kept out of its sample.
      if (!previous->believable_alnum() && bottom_steps(line, previous->previous(), clump, min_height)) return clump;
    }
    earlier = previous;
    previous = clump;
  }
  return nullptr;
}

// Both parts need their final clumps, baseboxes and slope beforehand, because the fit reads the
// first two and holds the third.
std::unique_ptr<TEXT_LINE> finish_split(BK_LINE& kept, std::unique_ptr<BK_LINE> taken, int min_height) {
  for (BK_LINE* part : {&kept, taken.get()}) {
    part->fit_constrained_line(min_height);
    part->mean_height = part->fitted_height();
  }
  return make_text_line(kept.line ? kept.line->region : nullptr, std::move(taken));
}

}  // namespace

std::unique_ptr<BK_LINE> BK_LINE::split(CLUMP* first, double new_slope) {
  const double old_height = band_bottom - band_top;
  // Takes the skew out of the rows: at a slope of 0.01, a clump 500 columns from the left end is
  // raised by about 5.
  const double sine = new_slope / std::sqrt(new_slope * new_slope + 1);
  const auto shift_to_left_end = [&](const CLUMP& clump) { return (left - clump.box.left) * sine; };

  auto rest = std::make_unique<BK_LINE>(line);
  // The band starts from the first clump because a new record's band lies at row 0, and widening
  // that would take in everything down from there.
  rest->band_top = first->band_top + shift_to_left_end(*first);
  rest->band_bottom = rest->band_floor = first->band_bottom + shift_to_left_end(*first);
  for (auto clump = clumps.at(first); clump;) {
    const double shift = shift_to_left_end(*clump);
    rest->widen_band(clump->band_top + shift, clump->band_bottom + shift, old_height);
    --clump_count;
    clump_width -= clump->box.width();
    rest->add_clump(clump.remove());
  }
  // Clumps are sorted by left edge, so the last one need not reach furthest right.
  right = left;
  for (const CLUMP& clump : clumps) right = std::max<int>(right, clump.box.right);
  slope = rest->slope = new_slope;
  move_belongings(*this, *rest);
  return rest;
}

std::unique_ptr<TEXT_LINE> BK_LINE::split_at_step(int gap, int min_height) {
  CLUMP* first = first_clump_after_step(*this, gap, min_height);
  return first ? finish_split(*this, split(first, slope), min_height) : nullptr;
}

// One tall enough clump below the line triggers the split, but then the small ones below go along
// too. All are tested against the old bottom line, which is refitted only at the end.
std::unique_ptr<TEXT_LINE> BK_LINE::split_where_doubled(int min_height, int cap) {
  const auto lies_below = [&](const CLUMP& clump) { return clump.box.top > bottom_at(clump.box.left); };
  const bool doubled = std::ranges::any_of(clumps, [&](const CLUMP& clump) {
    return lies_below(clump) && clump.box.height() > second_row_min_height * mean_height;
  });
  if (!doubled) return nullptr;

  auto lower = std::make_unique<BK_LINE>(nullptr);
  lower->slope = slope;
  // Baseboxes go first, while their clumps are still in this line's list, so that neither part is
  // fitted to the other's.
  lower->baseboxes = baseboxes.extract_if([&](const BASEBOX& box) { return lies_below(*box.clump); });
  CLUMP_LIST second_row = clumps.extract_if(lies_below);
  while (auto clump = second_row.pop_front()) {
    // Asked before the call, since the order in which arguments are evaluated is open and the
    // pointer may already be moved from.
    const bool alnum = clump->believable_alnum();
    clump_width -= clump->box.width();
    lower->add_clump_pretend(std::move(clump), alnum, min_height, cap);
  }
  return finish_split(*this, std::move(lower), min_height);
}

}  // namespace zelk
