#include "engine/layout/textlines/grid/broken_line.h"

#include <algorithm>
#include <limits>

#include "engine/model/clump/clump.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// So many cells with text across them, for each part, spoil an edge.
DOUBLE_THRESHOLD brkline_max_blocked{"brkline_max_blocked", 0.25};
INT_THRESHOLD brkline_min_parts{"brkline_min_parts", 5};  // fewer aligned lines are chance
INT_THRESHOLD brkline_end_gap{"brkline_end_gap", 4};      // steps that the three parts at an end may span

constexpr int min_rule_thickness = 2;
constexpr int end_parts = 3;

}  // namespace

std::vector<LINE_PART>::iterator BRK_LINE::place_for(int step) {
  return std::ranges::upper_bound(parts, step, {}, &LINE_PART::step);
}

void BRK_LINE::extend_to(int along) {
  first = std::min(first, along);
  last = std::max(last, along + grid_cell_size);
}

// By how well the whole edge fits with either. The number of parts stays the same.
void BRK_LINE::keep_better(LINE_PART& old_part, const LINE_PART& part) {
  LINLSQ trial = samples_;
  trial.remove(old_part.along, old_part.across);
  trial.add(part.along, part.across);
  if (trial.rms(slope, trial.c(slope)) >= rms) return;
  old_part = part;
  samples_ = trial;
  extend_to(part.along);
  fit_with_slope(slope);
}

// A cell is about half as high as a line of text, so each line is met in two steps, and its end may be sampled a little
// differently in each. Kept both, three lines of text would count as the five that make an edge, and the one whose end
// is off, for a comma or a hyphen, would bend it. After a contest the next step is a new line of text again.
bool BRK_LINE::add_part(const LINE_PART& part) {
  const auto place = place_for(part.step);
  if (parts.empty()) {
    slope = 0;
    first = last = part.along;
  } else if (LINE_PART& rival = place == parts.begin() ? *place : place[-1];
             rival.step == part.step || (rival.step >= part.step - 1 && !replaced_)) {
    if (parts.size() > 1) keep_better(rival, part);
    replaced_ = true;
    return false;
  }
  parts.insert(place, part);
  extend_to(part.along);
  samples_.add(part.along, part.across);
  fit_with_slope(slope);
  blocked_steps += std::exchange(pending_blocks, 0);
  replaced_ = false;
  return true;
}

void BRK_LINE::fit_with_slope(double new_slope) {
  slope = new_slope;
  intercept = samples_.c(slope);
  rms = samples_.rms(slope, intercept);
}

void BRK_LINE::refit() {
  samples_.clear();
  first = std::numeric_limits<int>::max();
  last = -first;
  for (const LINE_PART& part : parts) {
    samples_.add(part.along, part.across);
    extend_to(part.along);
  }
  fit_with_slope(slope);
}

bool BRK_LINE::is_good(double max_rms) const {
  return rms < max_rms && part_count() >= brkline_min_parts &&
         blocked_steps < dblmuldbl(part_count(), brkline_max_blocked);
}

std::unique_ptr<BRK_LINE> BRK_LINE::split_at(int along) {
  auto rest = std::make_unique<BRK_LINE>();
  const auto cut = std::ranges::lower_bound(parts, along, {}, &LINE_PART::along);
  rest->parts.assign(cut, parts.end());
  parts.erase(cut, parts.end());
  rest->slope = slope;
  rest->is_separator = is_separator;
  rest->replaced_ = false;
  rest->refit();
  refit();
  return rest;
}

void BrokenRule::add_rule_part(LINE_PART part, int spacing) {
  part.thickness = std::max(part.thickness, min_rule_thickness);
  parts.insert(place_for(part.step), part);
  if (spacing <= 0) return;
  dot_spacing += spacing;
  ++weighted_parts;
}

void BrokenRule::fit_rule() {
  refit();
  fit();
  STAT_1D thickness;
  for (const LINE_PART& part : parts) thickness.add(part.thickness);
  mean_thickness = thickness.mean();
}

bool BrokenRule::trim_sparse_ends() {
  if (weighted_parts > 1) dot_spacing /= std::exchange(weighted_parts, 1);
  const auto is_sparse_from = [&](int index) {
    return part_count() >= end_parts && parts[index + end_parts - 1].step - parts[index].step > brkline_end_gap;
  };
  while (is_sparse_from(0)) parts.erase(parts.begin());
  while (is_sparse_from(part_count() - end_parts)) parts.pop_back();
  refit();
  return part_count() >= end_parts;
}

bool BrokenRule::carries(const I2BOX& speck) const {
  constexpr int slack = 2;
  const double y = at((speck.left + speck.right) / 2.0);
  const double reach = mean_thickness + 1;
  return speck.top >= y - reach && speck.top <= y + slack && speck.bottom >= y - slack && speck.bottom <= y + reach;
}

bool BrokenRule::is_crossed_by(const I2BOX& glyph) const {
  const double y = at((glyph.left + glyph.right) / 2.0);
  return glyph.height() > 2 * mean_thickness && glyph.top < y + 1 && glyph.bottom > y - 1;
}

int BrokenRule::delete_clumps_on_line(CLUMP_LIST& clumps) const {
  return clumps.extract_if([&](const CLUMP& clump) { return carries(clump.box); }).size();
}

int BrokenRule::count_clumps_on_line_in_range(const CLUMP_LIST& clumps, int left, int right) const {
  return static_cast<int>(std::ranges::count_if(clumps, [&](const CLUMP& clump) {
    return carries(clump.box) &&
           std::max<int>(clump.box.left, left) - std::min<int>(clump.box.right, right) <= dot_spacing;
  }));
}

}  // namespace zelk
