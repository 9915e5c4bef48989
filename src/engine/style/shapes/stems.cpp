// Slant and serifs of the narrow small letters that stand on one stem: "f", "i", "j", "r" and "t".

#include <algorithm>
#include <cstdlib>

#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

// "f"

// The row of the crossbar, by the ink below the hook; without one, the end of a hook that curls over.
std::optional<int> crossbar_of_f(const LetterShapeContext& shape) {
  constexpr int max_ink_slope = -20;      // in degrees, under the bar
  constexpr int min_serif_row = 66;       // in percent of the rows; ink that thins out below there is a foot serif
  constexpr int min_curled_columns = 15;  // in percent; they cross the hook twice
  const Polyline &right = shape.right().fine, &ink = shape.row_ink().fine;
  const int hook = sb_argmax_first(right.direction, 0, prof_first_ge(right, shape.rows() / 2));
  if (hook == right.last) return std::nullopt;
  const int hook_end = right.position[hook + 1];

  std::optional<int> crossbar;
  for (const int peak : poly_peaks(ink)) {
    const auto thinning = sb_first_le(ink.direction, peak, ink.last - 1, max_ink_slope);
    if (ink.position[peak] <= hook_end || !thinning ||
        percent_of(ink.position[*thinning + 1], shape.rows()) >= min_serif_row)
      continue;
    if (crossbar) return std::nullopt;
    crossbar = ink.position[peak];
  }
  if (crossbar ||
      rect_crossings(shape.transposed.bitmap, {0, 0, shape.width() - 1, hook_end}).share[2] < min_curled_columns)
    return crossbar;
  return hook_end;
}

int slant_of_f(const LetterShapeContext& shape) {
  constexpr int max_bend = 15;        // in degrees, within one stem
  constexpr int max_short_stem = 20;  // in percent of the rows, too short to lean measurably
  const Polyline& left = shape.left().fine;
  const Peaks notches = clear_notches(shape.left());
  if (notches.empty())
    return -left.direction[sb_argmax_first(left.run, prof_first_ge(left, shape.of_rows(10)), left.last)];

  const int longest = sb_argmax_first(left.run, poly_peak_extent(left, notches[0]).from, left.last);
  VertexRange stem{longest, longest + 1};
  if (stem.from > 0 && std::abs(left.turn[stem.from]) < max_bend) {
    --stem.from;
  } else if (stem.to < left.last && std::abs(left.turn[stem.to]) < max_bend) {
    ++stem.to;
  }
  return percent_of(left.distance(stem.from, stem.to), shape.rows()) > max_short_stem ? -left.chord(stem.from, stem.to)
                                                                                      : 0;
}

// An italic "f" swings out to the left below the baseline, by 28 degrees or more.
bool has_descending_tail(const LetterShapeContext& shape) {
  const Polyline &left = shape.left().fine, &bottom = shape.bottom().fine;
  const int lowest_column = bottom.position[sb_argmin_last(bottom.height, 0, bottom.last)];
  return sb_min(left.direction, prof_last_le(left, shape.of_rows(80)), left.last) <= -28 &&
         percent_of(lowest_column, shape.width()) < 40 && last_direction(shape.right().fine) > 0;
}

// "i" and "j"

// Dot, head serif, stem and foot serif, in the left edge of an "i" whose dot has run into its stem. The limits say how
// far down each begins, in percent of the rows, and how steeply the edge comes out or goes in there.
bool left_edge_of_joined_i(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const auto in_percent = [&](int rows) { return percent_of(rows, shape.rows()); };
  const int neck = next_hollow(left, 1), under_serif = next_hollow(left, neck + 1);
  if (left.direction[0] > 15 || !between(in_percent(left.position[neck]), 15, 31) || left.direction[neck] > -52)
    return false;
  const int serif_gap = sb_min(left.height, neck, under_serif);
  if (!between(in_percent(left.position[under_serif]), 32, 55) ||
      (serif_gap >= 3 && percent_of(serif_gap, shape.width()) > 22))
    return false;

  const bool bracketed = left.run[under_serif] <= shape.of_rows(12) && between(left.direction[under_serif], 1, 59);
  const int stem = bracketed ? under_serif + 1 : under_serif;
  int foot = std::min(stem + 1, left.last);
  while (foot < left.last && std::abs(left.turn[foot]) < 25) ++foot;
  return between(in_percent(left.distance(stem, foot)), 20, 55) && std::abs(left.chord(stem, foot)) <= 10 &&
         left.direction[foot] <= -20;
}

// Above the stem the right edge shows nothing but the round dot. What stands out further, in percent of the width, is a
// hook or an arm.
bool only_dot_above(const LetterShapeContext& shape, int stem) {
  const EdgeProfile& right = shape.right();
  const Polyline& edge = right.fine;
  if (edge.turn[stem] < 0) {
    const int neck = stem >= 2 && edge.turn[stem] >= -9 && edge.run[stem - 1] <= shape.of_rows(12) ? stem - 1 : stem;
    if (!poly_no_left_turn(edge, 0, neck) || percent_of(edge.rise[neck - 1], shape.width()) > 28) return false;
  }
  const int notch = sb_argmax_first(right.depth.height, 0, stem);
  if (right.depth.height[notch] < 2) return true;
  return poly_no_left_turn(edge, 0, notch) &&
         (percent_of(edge.rise[notch - 1], shape.width()) < 34 || edge.direction[notch - 1] >= 55);
}

bool is_joined_serif_i(const LetterShapeContext& shape) {
  // In percent of the rows and columns. Nearly all rows cross one stroke. A column may cross dot, serif and foot.
  const auto &rows = shape.row_runs().share, &columns = shape.column_runs().share;
  if (rows[0] != 0 || rows[1] < 85 || rows[2] > 10 || rows[3] > 10 || rows[4] != 0) return false;
  if (columns[0] != 0 || columns[3] > 25 || columns[4] != 0 || !left_edge_of_joined_i(shape)) return false;

  const Polyline& right = shape.right().fine;
  const int stem = poly_longest_run(right);
  if (percent_of(right.position[stem], shape.rows()) > 50 || percent_of(right.run[stem], shape.rows()) < 26 ||
      std::abs(right.direction[stem]) > 10 || (stem > 0 && !only_dot_above(shape, stem)))
    return false;
  return stem >= right.last - 1 || right.direction[stem + 1] <= -15;
}

// The first row below the gap under the dot.
struct BelowDot {
  int by_edge = 0;
  int by_runs = 0;
};

std::optional<BelowDot> below_dot(const LetterShapeContext& shape) {
  const RunCounts& runs = shape.row_runs();
  const int middle_of_gap = (shape.rows() * runs.position[0] + 50) / 100;
  std::optional<int> by_runs;
  if (middle_of_gap < shape.rows() && runs.counts[middle_of_gap] == 0)
    by_runs = sb_first_ge(runs.counts, middle_of_gap, shape.rows() - 1, 1).value_or(shape.rows());

  // A gap of one row is smoothed out of the run counts, but is a vertex of the edge.
  const Polyline& left = shape.left().fine;
  const int farthest = poly_highest(left);
  const auto gap = left.height[farthest] == shape.width() ? left.position[farthest] : by_runs;
  const auto by_edge = gap ? sb_first_ge(shape.row_ink().values, *gap, shape.rows() - 1, 1) : std::nullopt;
  if (!by_edge) return std::nullopt;
  return BelowDot{*by_edge, by_runs.value_or(*by_edge)};
}

// "r"

// The arm leaves room beside the stem, and is one stroke that does not hang down far.
bool has_arm_of_r(const LetterShapeContext& shape) {
  const Polyline& right = shape.right().fine;
  const int beside_stem =
      sb_max(right.height, prof_last_le(right, shape.rows() / 2), prof_first_ge(right, shape.of_rows(60)));
  constexpr int min_room = 40, max_room = 60;  // in percent of the width
  if (right.vertices() < 3 || percent_of(beside_stem, shape.width()) < min_room) return false;

  const int gap = deepest_notch(shape.right()), crotch = deepest_notch(shape.top());
  if (clear_notches(shape.right()).size() > 1 || percent_of(gap, shape.width()) > max_room) return false;
  // Between stem and arm the top is only slightly open. A deep opening is that of a "v" or "y".
  if (percent_of(crotch, shape.rows()) > 30 && gap > 2) return false;
  const bool three_strokes = histogram_percent<5>(shape.row_runs().between(0, shape.of_rows(60))).share[3] >= 19;
  return !(crotch <= 1 && three_strokes && gap >= 2);
}

// The right edge runs in under the arm and there turns down along the stem, once.
bool arm_meets_stem(const LetterShapeContext& shape) {
  const Polyline& right = shape.right().fine;
  const int lowest = prof_last_le(right, shape.of_rows(60));
  int first = 1;
  while (first <= lowest && right.turn[first] >= 0) ++first;
  int after = first, total_turn = 0;
  for (; after <= lowest && right.turn[after] < 0; ++after) total_turn += right.turn[after];
  if (total_turn > -10) return false;  // degrees: an edge as straight as this has no arm

  // Below the arm, the edge may not run in once more.
  if (after < lowest && right.turn[after] > 45 && right.rise[after] > std::max(2, shape.of_width(15))) return false;
  // A gentle turn under a deep crotch is the side of a "v".
  if (total_turn >= -34 && deepest_notch(shape.top()) > shape.rows() / 4 && shape.row_runs().share[3] == 0)
    return false;
  const int end = after <= lowest ? after - 1 : after;
  return end > right.last || right.height[end] - right.height[first - 1] >= shape.of_rows(15);
}

// "t"

// The fullest row between 10 and 49 % of the way down. The tail may be fuller, but not by more than a third.
std::optional<int> crossbar_of_t(const LetterShapeContext& shape) {
  const Polyline& ink = shape.row_ink().fine;
  const int fullest = poly_highest(ink);
  const bool tail_is_fullest = ink.position[fullest] > (shape.rows() * 90 - 26) >> 7;  // 70 % of the way down
  for (const int peak : poly_peaks(ink)) {
    if (!between(percent_of(ink.position[peak], shape.rows() - 1), 10, 49)) continue;
    if (peak == fullest || (tail_is_fullest && ink.height[peak] > percent_part(ink.height[fullest], 75))) return peak;
  }
  return std::nullopt;
}

// The foot of the crossbar's hill of ink on one side. It ends at a level stretch that is longer than the way there.
int end_of_crossbar(const Polyline& ink, int bar, int step) {
  const int end = step < 0 ? 0 : ink.last;
  int foot = bar + step, lowest = ink.height[bar], k = bar + step;
  for (; k != end + step && ink.height[k] <= lowest; k += step) {
    if (ink.height[k] < lowest) {
      foot = k;
      lowest = ink.height[k];
    } else if (k != bar + step && std::abs(ink.distance(bar, k - step)) < std::abs(ink.distance(k - step, k))) {
      break;
    }
  }
  if (k == end + step && lowest > 1) foot = end;
  return foot != bar + step && ink.height[foot - step] == lowest + 1 ? foot - step : foot;
}

RowRange rows_of_crossbar(const Polyline& ink, int bar) {
  int below = end_of_crossbar(ink, bar, 1);
  if (ink.direction[below - 1] > -15) --below;
  return {ink.position[end_of_crossbar(ink, bar, -1)], ink.position[below]};
}

// The vertex of the right edge at which it has come back from the tip of the crossbar.
int vertex_under_crossbar(const LetterShapeContext& shape, RowRange bar) {
  const Polyline& right = shape.right().fine;
  const int under = prof_last_le(right, bar.last);
  const bool shows_no_tip =
      right.vertices() <= 3 && poly_convex(right) && poly_mean_height(right, 0, right.last) < shape.width() / 4;
  if (shows_no_tip || under == right.last) return under;

  int tip_end = under;
  while (tip_end > 0 && right.turn[tip_end] <= 0) --tip_end;
  if (tip_end == 0) return under;
  int tip = tip_end;
  while (tip > 1 && right.turn[tip - 1] > 0) --tip;
  int row = right.position[tip];
  while (row < shape.rows() - 1 && shape.right().values[row] == right.height[tip]) ++row;
  if (!between((right.position[tip_end] + row) >> 1, bar.first, bar.last)) return under;

  if (tip_end == under) return right.position[under + 1] - bar.last < 3 ? under + 1 : under;
  // A stretch of more than 12 % of the rows is a part of the stem.
  return under > tip_end + 1 && right.run[under - 1] > (shape.rows() * 15 + 49) >> 7 ? under - 1 : under;
}

}  // namespace

Verdict shape_f(const LetterShapeContext& shape) {
  const EdgeProfile& right = shape.right();
  const Peaks notches = poly_peaks(right.depth);
  std::optional<int> crossbar;
  bool serif = false;
  if (!notches.empty()) {
    // The right edge comes out again at the crossbar, and if it does so lower down, at a serif.
    crossbar = right.fine.position[poly_peak_extent(right.fine, notches[0]).to];
    serif = (notches.size() >= 2 && right.depth.height[notches[1]] >= 2) || percent_of(*crossbar, shape.rows()) >= 56;
  }
  if (notches.empty() || notches.size() == 3) crossbar = crossbar_of_f(shape);
  if (!crossbar) return rejected;
  if (serif) return ShapeReading{.mark = MARK_SERIF};

  const int slant = slant_of_f(shape);
  if (has_descending_tail(shape)) return ShapeReading{slant >= 6 ? std::optional(slant) : std::nullopt, MARK_FORM};

  const int stem_top = shape.rows() - percent_part(shape.rows() - *crossbar, 75);
  const int foot = shape.of_rows(75) > stem_top ? shape.of_rows(75) : stem_top + 2;
  if (stands_on_serif(shape, {stem_top, foot}, foot, Thinness::lenient)) return ShapeReading{.mark = MARK_SERIF};
  return ShapeReading{slant, MARK_SANS};
}

Verdict shape_ij(const LetterShapeContext& shape) {
  if (is_joined_serif_i(shape)) return ShapeReading{.mark = MARK_SERIF};
  const auto stem_top = below_dot(shape);
  if (!stem_top) return rejected;

  const Polyline &left = shape.left().fine, &right = shape.right().fine;
  int right_top = prof_first_ge(right, stem_top->by_edge);
  // In degrees. An edge that comes out almost level is still the upper side of the head serif.
  if (right.turn[right_top] < -50 && right.direction[right_top] < -75) ++right_top;
  const int left_side = sb_argmax_first(left.run, prof_first_ge(left, stem_top->by_edge), left.last);
  const int right_side = sb_argmax_first(right.run, right_top, right.last);
  ShapeReading reading;
  if (std::min(left.run[left_side], right.run[right_side]) > (shape.rows() - stem_top->by_edge) / 2)
    reading.slant = two_sided_slant(left.direction[left_side], right.direction[right_side]);

  // The last vertex is left out: there the tail of every "j" turns as sharply as a foot serif does.
  const int serif_turn = shape.width() < 7 ? -35 : -25;  // in degrees; in a narrow letter ragged edges turn further
  int foot = right_top;
  while (foot < right.last && right.turn[foot] > serif_turn) ++foot;
  if (foot < right.last) {
    // The foot of an "i" stands near the right border.
    if (percent_of(right.height[foot], shape.rows()) > 40) return rejected;
    reading.mark = MARK_SERIF;
  }

  // The hooks at both ends of an italic "i" give many rows two strokes, or at least reach far out.
  const bool hooks = histogram_percent<3>(shape.row_runs().from(stem_top->by_runs)).share[2] >= 30;
  if (hooks || percent_of(sb_max(shape.right().depth.height, right_top, right.last), shape.width()) >= 39)
    reading.mark = MARK_FORM;
  return reading;
}

Verdict shape_r(const LetterShapeContext& shape) {
  if (!has_arm_of_r(shape) || !arm_meets_stem(shape)) return rejected;
  if (deepest_notch(shape.top()) == 0) return ShapeReading{};
  const InkProfile& ink = shape.row_ink();
  const int stem_row = (shape.rows() * 86 - 22) >> 7;  // 67 % of the way down, above any serif
  const int stem = ink.values[stem_row],
            foot = sb_max(ink.fine.height, prof_first_ge(ink.fine, stem_row), ink.fine.last);
  constexpr int max_stem_share = 81;  // in percent of the foot's ink
  return ShapeReading{.mark = serif_if(foot > stem + 2 && percent_of(stem, foot) <= max_stem_share)};
}

// A "t" with a tail says nothing, since most faces give it one. One that runs straight down is sans serif.
Verdict shape_t(const LetterShapeContext& shape) {
  const auto bar = crossbar_of_t(shape);
  if (!bar) return rejected;
  const Polyline& right = shape.right().fine;
  const int stem = vertex_under_crossbar(shape, rows_of_crossbar(shape.row_ink().fine, *bar));
  if (stem == right.last) return rejected;
  return ShapeReading{.mark = next_hollow(right, stem + 1) < right.last ? MARK_NONE : MARK_SANS};
}

}  // namespace zelk::style
