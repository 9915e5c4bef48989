// Finds straight runs with a five-step window, then moves their ends to where the outline leaves the run's line.

#include "engine/layout/rules/cutter/segment_finder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "engine/layout/rules/cutter/cutter_debug.h"
#include "engine/layout/rules/cutter/cutter_tunables.h"

namespace zelk {
namespace {

INT_THRESHOLD linechop_min_run_steps{"linechop_min_run_steps", 0};  // a shorter straight run is not looked at
DOUBLE_THRESHOLD linechop_smoothing{"linechop_smoothing", 0.9};     // of the direction, from step to step
// Steps left out at each end, where a run bends into the next...
INT_THRESHOLD linechop_inner_offset{"linechop_inner_offset", 10, {0, 1000}};
DOUBLE_THRESHOLD linechop_inner_share{"linechop_inner_share", 0.25};  // ...or this share of a long run
// In squared pixels: how much further off the line than its best point a run may end.
DOUBLE_THRESHOLD linechop_end_slack{"linechop_end_slack", 1.5};

// How the ends of a run are fitted.
struct EndFit {
  int points;
  double tolerance;
};

// A long run that keeps to one pixel row can be fitted more exactly.
constexpr EndFit flat_run_fit{40, 2.0};
constexpr int flat_run_rows = 4;  // Above and below its start.

struct Run {
  int direction;
  int first;
  int end;  // One past the last step.
};

// Among the counts of five steps: three or more of one direction, and at most one of each other.
std::optional<int> dominant_direction(const std::array<int, 4>& counts) {
  for (int d = 0; d < 4; ++d) {
    if (counts[d] >= 3 && counts[d ^ 1] <= 1 && counts[d ^ 2] <= 1 && counts[d ^ 3] <= 1) return d;
  }
  return std::nullopt;
}

double tolerance_for(int direction, double horizontal) {
  return is_vertical(direction) ? linechop_run_tolerance.value() : horizontal;
}

// Calls `found` with each run. It answers the last index that is used up, up to which no further run may start.
template <class Found>
void walk_runs(const POLY_STEP& outline, double tolerance, const Found& found) {
  const int step_count = outline.count;
  if (step_count < 2) return;
  const auto smoothing = static_cast<float>(linechop_smoothing);
  std::array<int, 4> counts{};
  for (const int index : {step_count - 2, step_count - 1, 0, 1}) ++counts[outline.chain_code(index)];

  std::optional<Run> run;
  F4COORD smoothed;
  int used_up = -1;
  for (const OutlineStep step : outline.steps()) {
    ++counts[outline.chain_code((step.index + 2) % step_count)];
    const std::optional<int> direction = dominant_direction(counts);
    --counts[outline.chain_code((step.index + step_count - 2) % step_count)];
    if (!direction) continue;

    const F4COORD point = step.from();
    const bool open = run && run->first > used_up;
    const bool goes_on = open && run->direction == *direction &&
                         std::abs(across(*direction, point - smoothed)) <= tolerance_for(*direction, tolerance);
    if (!goes_on) {
      if (open) used_up = found(*run);
      run = Run{*direction, step.index, step.index};
      smoothed = point;
    }
    run->end = step.index + 1;
    smoothed = smoothed * smoothing + point * (1 - smoothing);
  }
  if (run) found(Run{run->direction, run->first, run->end - 1});
}

class SegmentMaker {
 public:
  explicit SegmentMaker(POLY_STEP& outline) : outline_(outline), points_(outline.points()) {
    points_.push_back(outline.start);
  }

  // Null when the run collapses. It does not grow back beyond the index `used_up`.
  std::unique_ptr<LINE_SEGMENT> make_line_segment(Run run, int used_up, double tolerance) const {
    const EndFit fit = keeps_to_one_row(run) ? flat_run_fit : EndFit{linechop_end_points, tolerance};
    extend(run, used_up, fit.tolerance);
    refine_segment_ends(run, fit);
    const auto [direction, first, end] = run;
    if (along(direction, points_[first]) == along(direction, points_[end])) return nullptr;

    auto segment =
        std::make_unique<LINE_SEGMENT>(outline_, ChainPlace{first, points_[first]}, ChainPlace{end, points_[end]});
    const auto fitted = [&](int index, F4COORD nearby) {
      return point_at<F4COORD>(run.direction, along(run.direction, points_[index]), across(run.direction, nearby));
    };
    segment->fit_start = fitted(first, mean(first, std::min(end, first + fit.points - 1)));
    segment->fit_end = fitted(end, mean(std::max(end - fit.points + 1, first), end));
    log_new_segment(*segment);
    return segment;
  }

 private:
  F4COORD mean(int first, int last) const {
    F4COORD sum = points_[first];
    for (int i = first + 1; i <= last; ++i) sum += points_[i];
    return sum / static_cast<float>(std::max(last - first + 1, 1));
  }

  bool keeps_to_one_row(const Run& run) const {
    const int width = std::abs(points_[run.end].x - points_[run.first].x);
    if (is_vertical(run.direction) || width <= linechop_long_segment) return false;
    std::array<int, 2 * flat_run_rows + 1> rows{};
    int elsewhere = 0;
    for (int i = run.first; i < run.end; ++i) {
      const int rise = points_[i].y - points_[run.first].y;
      ++(std::abs(rise) <= flat_run_rows ? rows[rise + flat_run_rows] : elsewhere);
    }
    const int fullest = std::ranges::max(rows);
    return fullest >= elsewhere && fullest > width * 9 / 10;
  }

  // Follows the outline a little way round the corners at which it would turn into the stroke.
  void extend(Run& run, int used_up, double max_turns) const {
    const int entering = right_of(run.direction);
    for (int turns = 0; turns < max_turns && run.first > std::max(used_up, 0); --run.first) {
      const int code = outline_.chain_code(run.first - 1);
      if (code != run.direction && code != entering) break;
      turns += code == entering;
    }
    const int leaving = left_of(run.direction);
    for (int turns = 0; turns < max_turns && run.end < outline_.count; ++run.end) {
      const int code = outline_.chain_code(run.end);
      if (code != run.direction && code != leaving) break;
      turns += code == leaving;
    }
  }

  void refine_segment_ends(Run& run, const EndFit& fit) const {
    const int middle = (run.first + run.end) / 2;
    const int inset =
        std::min(std::max<int>(static_cast<int>((run.end - run.first) * linechop_inner_share), linechop_inner_offset),
                 2 * linechop_inner_offset);
    const int inner_first = std::min(run.first + inset, middle);
    const int inner_end = std::max(run.end - inset, middle);
    const int last_averaged = std::min(inner_first + fit.points - 1, middle);

    const F4COORD near_start = mean(inner_first, last_averaged);
    const F4COORD near_end = last_averaged - inner_first + 1 < fit.points
                                 ? near_start + POLY_STEP::step_from_chain(run.direction)
                                 : mean(std::max(inner_end - fit.points + 1, middle), inner_end);
    const F4COORD heading = near_end - near_start;
    run.first = best_end({run.first, inner_first, middle}, near_start, heading, fit.tolerance);
    run.end = best_end({run.end, inner_end, middle}, near_end, heading, fit.tolerance);
  }

  struct HalfRun {
    int outer;
    int inner;
    int middle;
  };

  // The outermost index at which the outline is still close to the line through `reference`.
  int best_end(const HalfRun& half, F4COORD reference, F4COORD heading, double tolerance) const {
    const double limit = tolerance * tolerance * heading.squared_length();
    const auto slack = static_cast<float>(heading.squared_length() * linechop_end_slack);
    const auto error_at = [&](int index) { return (F4COORD(points_[index]) - reference).cross(heading); };
    const int outwards = half.outer < half.middle ? -1 : 1;

    int index = half.inner;
    while (index != half.middle && error_at(index) * error_at(index) > limit) index -= outwards;

    int best = index;
    float previous = error_at(index);
    float best_square = previous * previous;
    float bound = best_square + slack;
    while (index != half.outer) {
      index += outwards;
      const float error = error_at(index);
      const float square = error * error;
      const float previous_square = previous * previous;
      if (square > limit) break;
      if (previous * error <= 0) {
        best = square > previous_square ? index - outwards : index;
        best_square = std::min(square, previous_square);
        bound = std::max({best_square + slack, square, previous_square});
      } else if (best_square >= square || bound > square) {
        best = index;
        best_square = square;
      }
      previous = error;
    }
    return best;
  }

  POLY_STEP& outline_;
  std::vector<I2COORD> points_;  // The start point comes again at the end.
};

}  // namespace

void find_line_segments(POLY_STEP& outline, SegmentLists& segments, double tolerance) {
  const SegmentMaker maker(outline);
  int used_up = -1;
  walk_runs(outline, tolerance, [&](const Run& run) {
    if (run.end - run.first <= linechop_min_run_steps) return used_up;
    if (auto segment = maker.make_line_segment(run, used_up, tolerance_for(run.direction, tolerance))) {
      used_up = segments[run.direction].push_back(std::move(segment))->end_step;
    }
    return used_up;
  });
}

int straight_run_length(const POLY_STEP& outline, double tolerance, int min_steps) {
  const std::vector<I2COORD> points = outline.points();
  int total = 0;
  walk_runs(outline, tolerance, [&](const Run& run) {
    const I2BOX span(points[run.first], points[run.end % outline.count]);
    if (run.end - run.first > min_steps) total += std::max(span.width(), span.height());
    return -1;
  });
  return total;
}

}  // namespace zelk
