/*
 * Runs dynamic programming over the columns of a segment: the best chain ending at a column
 * extends the best one ending about a pitch to its left. set_segment classes the columns by what a
 * cut there would cross, mark_expected_cuts may open solid ink, and find_best_cut_path can then
 * run for several pitches on the same columns. Opened ink stays open until the next set_segment.
 * The line is held by pointer and its chop marks are written to, so it must outlive the search.
 */
#include "engine/layout/words/pitch/cut_chain.h"

#include <algorithm>

#include "engine/layout/words/pitch/profile.h"

namespace zelk {
namespace {

// Pixels that a cut may miss its place by, beyond the usual.
INT_THRESHOLD fpchop_extra_deviation{"fpchop_extra_deviation", 0, {0, 20}};
// Cuts where the ink is thin, not just at the pitch.
BOOL_THRESHOLD fpchop_search_chop_points{"fpchop_search_chop_points", true};

// What a cut through ink costs, in squares of the slack.
DOUBLE_THRESHOLD fpchop_touch_cost{"fpchop_touch_cost", 2.0};
DOUBLE_THRESHOLD fpchop_chop_point_cost{"fpchop_chop_point_cost", 2.0};
DOUBLE_THRESHOLD fpchop_ink_border_cost{"fpchop_ink_border_cost", 10.0};

constexpr double cost_per_column = 0.25;

// With the default slack of 2 the unit is 4, so a touch or a chop point costs 8 and an ink border
// 40.
double cut_cost(FP_CHOP_TYPE kind) {
  const int unit = fpchop_cut_slack * fpchop_cut_slack;
  switch (kind) {
    case FPCHOP_TOUCH:
      return fpchop_touch_cost * unit;
    case FPCHOP_AT_CHOP_POINT:
      return fpchop_chop_point_cost * unit;
    case FPCHOP_INK_BORDER:
      return fpchop_ink_border_cost * unit;
    default:
      return 0;
  }
}

// A cut is free where the edges account for all the ink on both sides: with 1 before, 1 here and
// an edge count of 2, one piece ends and another begins. With 2 before, 1 here and 1 edge, it is a
// touch.
FP_CHOP_TYPE column_kind(Profile coverage, Profile edges, int column) {
  const int before = coverage[column - 1];
  const int here = coverage[column];
  const int edge = edges[column];
  if ((here == 0 && edge != 0) || before == 0 || before + here == edge) return FPCHOP_BLANK;
  return edge == 0 ? FPCHOP_INK : FPCHOP_TOUCH;
}

}  // namespace

void CutChainFinder::set_segment(BK_LINE& line, int start, int end) {
  line_ = &line;
  first_column_ = start - margin_;
  columns_.assign(end - start + 2 * margin_, {});
  for (int column = start; column < end; ++column) {
    columns_[column - first_column_].kind = column_kind(line.coverage_profile, line.edge_profile, column);
  }
  mark_ink_borders();
  find_blank_runs();
}

void CutChainFinder::mark_ink_borders() {
  const auto is_open = [&](int i) { return columns_[i].kind == FPCHOP_BLANK || columns_[i].kind == FPCHOP_TOUCH; };
  for (int i = margin_; i < size() - margin_; ++i) {
    // A border does not count as open, so the marking goes just one column deep.
    if (columns_[i].kind == FPCHOP_INK && (is_open(i - 1) || is_open(i + 1))) columns_[i].kind = FPCHOP_INK_BORDER;
  }
}

void CutChainFinder::find_blank_runs() {
  blank_runs_.clear();
  for (int end = 0; end < size(); ++end) {
    const int start = end;
    while (end < size() && columns_[end].kind == FPCHOP_BLANK) ++end;
    if (end == start) continue;
    blank_runs_.push_back({start, end});
    // The ink column next to the run gets its full width. For a run from 5 up to 8, column 4 has 3
    // blanks after it and column 8 has 3 before it.
    for (int i = std::max(start - 1, 0); i < end; ++i) columns_[i].blanks_after = end - i - 1;
    for (int i = start; i <= std::min(end, size() - 1); ++i) columns_[i].blanks_before = i - start;
  }
}

void CutChainFinder::mark_expected_cuts(int tolerance, int pitch) {
  if (pitch <= 0) return;
  const int last_start = size() - pitch - 2 * fpchop_cut_slack;
  for (int i = 0; i < std::ssize(blank_runs_) && blank_runs_[i].start < last_start; ++i) {
    mark_cuts_after(i, tolerance, pitch);
  }
}

// Blank runs off the pitch may be passed over while, together, they are narrower than the run we start from.
void CutChainFinder::mark_cuts_after(int run_index, int tolerance, int pitch) {
  const int slack = fpchop_cut_slack;
  const BlankRun from = blank_runs_[run_index];
  const int budget = std::min(from.end - from.start, tolerance);
  int used = 0;
  int steps = 1;
  // Each step widens the window by a column on either side. With pitch 20, slack 2 and a run from
  // 0 up to 10, it spans 18 to 32 after one step and 37 to 53 after two.
  const auto window_start = [&] { return from.start + 1 - slack + steps * (pitch - 1); };
  const auto window_end = [&] { return from.end - 1 + slack + steps * (pitch + 1); };

  for (int i = run_index + 1; i < std::ssize(blank_runs_) && used <= budget; ++i) {
    const BlankRun run = blank_runs_[i];
    while (run.start >= window_end()) ++steps;
    used += run.end - run.start;
    // In that example, with a budget of 6, a run from 45 up to 50 is two steps on and ends past
    // 47, so the ink from 23 up to 32 is opened for the cut between.
    if (run.end > window_start() && (used >= budget || run.end >= window_end() - budget)) {
      for (int back = 1; back < steps; ++back) {
        open_ink(run.start - back * pitch - slack, run.end - back * pitch + slack);
      }
      return;
    }
  }
}

void CutChainFinder::open_ink(int start, int end) {
  for (int i = std::max(start, 0); i < std::min(end, size()); ++i) {
    FP_CHOP_TYPE& kind = columns_[i].kind;
    if (kind != FPCHOP_INK) continue;
    const int column = first_column_ + i;
    if (!fpchop_search_chop_points) {
      kind = FPCHOP_AT_CHOP_POINT;
    } else if (column < std::ssize(line_->chop_marks)) {
      ChopMark& mark = line_->chop_marks[column];
      mark.expected = true;
      kind = mark.at_seam ? FPCHOP_AT_CHOP_POINT : FPCHOP_INK_BORDER;
    } else {
      kind = FPCHOP_INK_BORDER;
    }
  }
}

// A step costs for missing the pitch, and for leaving its character off the centre of the cell.
void CutChainFinder::extend_chains_to(int index, int pitch) {
  Column& cut = columns_[index];
  const int deviation = std::min(pitch / 2, fpchop_cut_slack + fpchop_extra_deviation);
  const int last_ink = index - 1 - cut.blanks_before;
  // Predecessors lie to the left, as the deviation is at most half a pitch, and their chains are
  // final because columns are visited from left to right.
  for (int shortfall = -deviation; shortfall <= deviation; ++shortfall) {
    const int from_index = index - pitch + shortfall;
    if (from_index <= 0) continue;
    const Column& from = columns_[from_index];
    if (from.cost >= unreachable_cost) continue;

    const int miss = shortfall > 0 ? shortfall - 1 : shortfall;  // The true pitch lies between two whole numbers.
    const int off_centre = cut.blanks_before - (last_ink > from_index ? from.blanks_after : 0);
    const double squares = from.squares + 2 * (off_centre * off_centre + miss * miss) + cut_cost(from.kind) +
                           cost_per_column * (pitch - shortfall);
    const double sum = from.sum + miss + off_centre;
    const int count = from.count + 1;
    // Taking off the sum makes a constant deviation cheaper than a changing one. A first step of
    // 18 columns from a blank, with a miss of 1 and off_centre 1, has squares of 8.5, a sum of 2
    // and a cost of 4.5.
    if (const double cost = (squares - sum * sum / count) / count; cost < cut.cost) {
      cut.count = count;
      cut.predecessor = from_index;
      cut.cost = cost;
      cut.sum = sum;
      cut.squares = squares;
    }
  }
}

const CutChain& CutChainFinder::find_best_cut_path(int pitch) {
  chain_.cuts.clear();
  chain_.cost = unreachable_cost;
  if (pitch <= 0) return chain_;

  for (int i = margin_; i < size(); ++i) {
    Column& cut = columns_[i];
    const bool starts_chain = i <= margin_ + fpchop_cut_slack;
    // Resetting the cost is enough between pitches: the other fields are not written for a
    // starting column, nor read for an unreachable one.
    cut.cost = starts_chain && cut.kind != FPCHOP_INK ? 0 : unreachable_cost;
    if (!starts_chain && cut.kind != FPCHOP_INK) extend_chains_to(i, pitch);
  }

  const auto ends = columns_.begin() + std::max(size() - margin_ - fpchop_cut_slack, 0);
  const auto best = std::ranges::min_element(ends, columns_.end(), {}, &Column::cost);
  if (best->cost >= unreachable_cost) return chain_;
  chain_.cost = best->cost;
  for (auto i = static_cast<int>(best - columns_.begin()); i >= 0; i = columns_[i].predecessor) {
    chain_.cuts.push_back({line_->left + first_column_ + i, columns_[i].kind});
  }
  std::ranges::reverse(chain_.cuts);
  return chain_;
}

}  // namespace zelk
