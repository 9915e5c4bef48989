// Slant and serifs of the digits other than "1", of the letters that look like a zero, and of the dollar sign.

#include <algorithm>

#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

// The lean of the line through the middle of the ink, just inside top and bottom.
Verdict slant_of_axis(const LetterShapeContext& shape) {
  const int top = 2, bottom = shape.rows() - 3;
  if (bottom <= top) return rejected;
  const auto middle = [&](int row) {
    return (shape.left().values[row] + shape.width() - shape.right().values[row]) >> 1;
  };
  return ShapeReading{-angle_between(top, middle(top), bottom, middle(bottom))};
}

// The hollow in one side of a "5": under the bar on the right, in the bowl on the left.
struct SideHollow {
  int vertex = 0;
  int row = 0;
  int direction = 0;
  int area = 0;
};

std::optional<SideHollow> only_hollow(const EdgeProfile& side) {
  const Peaks peaks = poly_peaks(side.depth);
  if (peaks.size() != 1) return std::nullopt;
  const auto [from, to] = poly_peak_extent(side.depth, peaks[0]);
  return SideHollow{peaks[0], side.fine.position[peaks[0]], poly_mean_dir_ends(side.fine, from, to),
                    poly_area(side.fine, from, to)};
}

// How uneven the bar of a "5" is, in degrees; nothing when the top is no such bar.
std::optional<int> top_bar_steepness(const LetterShapeContext& shape) {
  constexpr int min_bar_length = 35;  // in percent of the width
  constexpr int max_dent = 10;        // in percent of the rows, within the bar
  constexpr int max_bar_start = 30;   // in percent of the width; a notch up to there lies before it
  constexpr int max_mean_direction = 11, max_steepness = 30;  // in degrees, of a bar without notches
  const Polyline& top = shape.top().fine;
  const auto bar = part_within(top, shape.of_rows(25));
  if (!bar || percent_of(top.distance(bar->from, bar->to), shape.width()) < min_bar_length) return std::nullopt;
  const int steepness = poly_mean_absdir(top, bar->from, bar->to);

  const Peaks notches = poly_peaks(shape.top().depth);
  const auto is_harmless = [&](int notch) {
    return notch > bar->from && notch < bar->to ? percent_of(top.height[notch], shape.rows()) <= max_dent
                                                : percent_of(top.position[notch], shape.width()) <= max_bar_start;
  };
  const bool level = notches.empty()
                         ? poly_mean_dir(top, bar->from, bar->to) <= max_mean_direction && steepness <= max_steepness
                         : std::ranges::all_of(notches, is_harmless);
  return level ? std::optional(steepness) : std::nullopt;
}

// The same for the underside of its bowl, which has to be wide and round.
std::optional<int> bowl_steepness(const LetterShapeContext& shape) {
  constexpr int min_bowl_width = 60;  // in percent of the glyph's
  const EdgeProfile& bottom = shape.bottom();
  const auto bowl = part_within(bottom.fine, shape.of_rows(50));
  const auto outline = part_within(bottom.coarse, shape.of_rows(50));
  if (!bowl || percent_of(bottom.fine.distance(bowl->from, bowl->to), shape.width()) < min_bowl_width)
    return std::nullopt;
  if (!outline || !poly_no_left_turn(bottom.coarse, outline->from, outline->to)) return std::nullopt;
  return poly_mean_absdir(bottom.fine, bowl->from, bowl->to);
}

// The bar of a "5" starts well in from the left, or at least with a corner, where an "S" starts with a curve.
bool starts_with_corner(const LetterShapeContext& shape) {
  const Polyline &top = shape.top().fine, &left = shape.left().fine;
  const int before_bar = std::max(sb_first_le(top.height, 0, top.last, shape.of_rows(40)).value_or(0) - 1, 0);
  if (percent_of(top.position[before_bar], shape.width()) >= 17) return true;
  // In degrees from the vertical. A curve begins neither as steeply as a stem nor as flat as the underside of a bar.
  return left.direction[0] >= -29 || (left.direction[0] <= -71 && left.turn[1] >= 65);
}

// The short stem of a "5" ends abruptly above the hollow of the bowl.
bool stem_ends_in_corner(const LetterShapeContext& shape, int hollow) {
  // In degrees. The left edge runs down the stem and then in, under it. An "S" takes several gentle turns to get there.
  const Polyline& left = shape.left().fine;
  const int end = sb_first_ge(left.direction, 0, hollow, 30).value_or(0);
  if (end == 0) return false;
  const int turn = left.turn[end], direction = left.direction[end];
  const int turn_just_before = left.run[end - 1] <= shape.of_rows(12) ? left.turn[end - 1] : 0;
  return direction + turn > 160 || turn > 70 || (direction > 40 && turn_just_before + turn > 55) ||
         sb_first_ge(left.direction, 0, hollow, 70).has_value();
}

}  // namespace

Verdict shape_0Oo(const LetterShapeContext& shape) { return slant_of_axis(shape); }
Verdict shape_dollar(const LetterShapeContext& shape) { return slant_of_axis(shape); }

// Below the hook only a serif at the end of the base gives a row two strokes.
Verdict shape_2(const LetterShapeContext& shape) {
  const auto hollow = only_hollow(shape.left());
  if (!hollow) return rejected;
  return ShapeReading{.mark = serif_if(histogram_percent<5>(shape.row_runs().from(hollow->row)).share[2] != 0)};
}

Verdict shape_4(const LetterShapeContext& shape) {
  const Polyline& ink = shape.row_ink().fine;
  const int below_bar = poly_peak_extent(ink, poly_highest(ink)).to;
  const int row = ink.position[below_bar];
  return ShapeReading{
      .mark = serif_if(below_bar < ink.last && stands_on_serif(shape, {row, row + 1}, row + 1, Thinness::lenient))};
}

// A "5" shows neither slant nor serifs. It gives the measure that an "S" gives, unless it may be an "S" itself.
Verdict shape_5(const LetterShapeContext& shape) {
  const auto left = only_hollow(shape.left()), right = only_hollow(shape.right());
  const auto bar = top_bar_steepness(shape), bowl = bowl_steepness(shape);
  // In degrees. The hollows of an "S" lean apart by 50 to 80, those of a "5" by less than 30.
  if (!left || !right || !bar || !bowl || left->direction - right->direction > 60) return rejected;

  const int upper_hook = rows_with_two_runs(shape, 0, right->row);
  const int lower_hook = rows_with_two_runs(shape, left->row, shape.rows());
  constexpr int max_hook = 14;  // in percent of the rows above or below the hollow; in most faces an "S" has more
  const bool open_without_hooks = percent_of(upper_hook, right->row) <= max_hook &&
                                  percent_of(lower_hook, shape.rows() - left->row) <= max_hook &&
                                  percent_of(right->area, left->area) < 50;
  const bool too_small_to_tell = shape.width() < 14;  // pixels
  const bool ends_cut_back = shape.right().fine.direction[0] > 0 && last_direction(shape.left().fine) > 0;
  if (open_without_hooks || too_small_to_tell || starts_with_corner(shape) ||
      stem_ends_in_corner(shape, left->vertex) || ends_cut_back || left->direction < right->direction)
    return ShapeReading{.measure = hook_measure(shape, upper_hook, *bowl - *bar)};
  return rejected;
}

}  // namespace zelk::style
