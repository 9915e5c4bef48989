// Slant and serifs of the capitals that are built on straight stems.

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

// In degrees, how far the parts of a stem's edge may stray from one direction (see `stem_edge`). The stricter, the less
// of serifs and worn corners is taken for the stem.
constexpr int strict_edge = 10;   // "M" and "N"
constexpr int lenient_edge = 21;  // "H"
constexpr int loose_edge = 30;    // "B"

// A stem that leans by fewer degrees than this would still fill a column.
constexpr int min_lean = 5;

// One of the columns up to that vertex of the column ink is nearly full, so the stem stands upright.
bool stem_fills_column(const LetterShapeContext& shape, int last_vertex) {
  return percent_of(sb_max(shape.column_ink().fine.height, 0, last_vertex), shape.rows()) >= 80;
}

bool stem_fills_left_column(const LetterShapeContext& shape) {
  return stem_fills_column(shape, prof_last_le(shape.column_ink().fine, shape.width() / 2));
}

// A stem that fills no column has to be long and to lean as type does, or else it is no stem.
std::optional<int> leaning_stem_slant(const LetterShapeContext& shape, const StemEdge& stem, int least, int most) {
  constexpr int min_length = 45;  // in percent of the rows
  if (percent_of(stem.length, shape.rows()) < min_length || !between(-stem.direction, least, most)) return std::nullopt;
  return -stem.direction;
}

std::optional<int> armed_stem_slant(const LetterShapeContext& shape, int least) {
  if (stem_fills_left_column(shape)) return -longest_direction(shape.left().fine);
  return leaning_stem_slant(shape, stem_edge(shape.left().fine), least, 25);
}

// The serifs at the ends of the arms of "E", "F" and "L" put a second stroke into rows that would cross the stem only.
bool arms_have_serifs(const LetterShapeContext& shape) {
  constexpr int min_serif_rows = 5;  // in percent
  return shape.row_runs().share[2] >= min_serif_rows;
}

struct InkHill {
  int top = 0;
  VertexRange feet;
};

// The rows in which an "H" is thick: its crossbar and its serifs. A shallow dip does not part two hills.
std::vector<InkHill> thick_bands(const Polyline& ink) {
  constexpr int min_dip = 5;  // in pixels of ink
  std::vector<InkHill> hills;
  for (const int peak : poly_peaks(ink)) {
    const InkHill next{peak, poly_peak_extent(ink, peak)};
    const auto stands_above = [&](int top, int foot) { return ink.height[top] - ink.height[foot] >= min_dip; };
    if (hills.empty() ||
        (stands_above(hills.back().top, hills.back().feet.to) && stands_above(next.top, next.feet.from))) {
      hills.push_back(next);
      continue;
    }
    hills.back().feet.to = next.feet.to;
    if (ink.height[next.top] > ink.height[hills.back().top]) hills.back().top = next.top;
  }
  return hills;
}

// How the white on both sides together changes down the middle third. An "N" is as wide in one row as in the next.
int margin_drift(const LetterShapeContext& shape) {
  const auto both_margins = [&](int row) { return shape.left().values[row] + shape.right().values[row]; };
  int least = both_margins(0);
  for (int row = 1; row < shape.rows(); ++row) least = std::min(least, both_margins(row));

  Profile margin = shape.left();
  for (int row = 0; row < shape.rows(); ++row)
    margin.values[row] = static_cast<std::int8_t>(std::min(both_margins(row) - least, shape.width()));
  poly_fit_fine(margin);
  return poly_mean_dir(margin.fine, prof_last_le(margin.fine, shape.rows() / 3),
                       prof_first_ge(margin.fine, 2 * shape.rows() / 3));
}

// The arm of a narrow "T" is only a pixel or two long, and its underside cannot look steep.
int arm_underside_direction(int width) { return width >= 18 ? 60 : width >= 15 ? 50 : width >= 12 ? 40 : 30; }

// The stem is bare from 60 to 70 % of the way down, and a foot serif lies under that.
bool lower_stem_on_serif(const LetterShapeContext& shape, Thinness thinness) {
  return stands_on_serif(shape, {shape.of_rows(60), shape.of_rows(70)}, shape.of_rows(70), thinness);
}

// Below its widest part the right edge falls back steeply, well above the foot.
bool has_raised_tail(const LetterShapeContext& shape) {
  // In degrees from the vertical: the top of the tail and its underside.
  constexpr int max_outward = -66, max_end_slope = 70;
  const Polyline& right = shape.right().fine;
  const auto outward = sb_first_le(right.direction, next_hollow(right, 1), right.last - 1, max_outward);
  if (!outward) return false;
  const int inward = sb_argmax_first(right.direction, *outward, right.last - 1);
  return right.direction[inward] > max_end_slope && percent_of(right.position[inward], shape.rows()) < 85;
}

}  // namespace

Verdict shape_A(const LetterShapeContext& shape) {
  const Peaks openings = poly_peaks(shape.bottom().depth);
  if (openings.size() != 1) return rejected;
  const int legs = shape.rows() - shape.bottom().fine.height[openings[0]] + 2;
  return ShapeReading{
      .mark = serif_if(legs < shape.rows() && stands_on_serif(shape, {legs - 1, legs}, legs, Thinness::normal))};
}

Verdict shape_B(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const auto slant = stem_fills_column(shape, prof_first_ge(shape.column_ink().fine, shape.width() / 2))
                         ? -longest_direction(left)
                         : leaning_stem_slant(shape, stem_edge(left, loose_edge), min_lean, 30);
  if (!slant) return rejected;
  return ShapeReading{slant, mark_without_serifs(shape)};
}

Verdict shape_D(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  ShapeReading reading;
  if (left.vertices() >= 3) {
    const int hollow = sharpest_hollow(left, 1, left.last - 1);
    // In degrees. Between two serifs the left edge is hollow. A sharper hollow may be a break in the stem, a slighter
    // one is a worn edge, and in a stem that leans to the right it proves no serif.
    if (left.turn[hollow] <= -90 && is_crack(left, hollow)) return rejected;
    reading.mark = serif_if(between(left.turn[hollow], -89, -31) && longest_direction(left) >= -4);
  }
  if (stem_at_left_border(shape)) reading.mark = MARK_SANS;

  // Rounded corners are no part of the stem.
  constexpr int max_stem_slope = 55;  // in degrees from the vertical
  const int from = left.direction[0] < -max_stem_slope ? 1 : 0;
  const int to = last_direction(left) > max_stem_slope ? left.last - 1 : left.last;
  reading.slant = -poly_mean_dir(left, from, to);
  return reading;
}

Verdict shape_E(const LetterShapeContext& shape) {
  if (shape.left().fine.last == 0) return rejected;
  const StemEdge stem = stem_edge(shape.left().fine);
  const auto slant = stem_fills_left_column(shape) ? -stem.direction : leaning_stem_slant(shape, stem, min_lean, 25);
  if (!slant) return rejected;
  return ShapeReading{slant, arms_have_serifs(shape) ? MARK_SERIF : mark_without_serifs(shape)};
}

Verdict shape_F(const LetterShapeContext& shape) {
  const auto slant = armed_stem_slant(shape, -5);
  if (!slant) return rejected;
  return ShapeReading{slant, arms_have_serifs(shape) ? MARK_SERIF : mark_without_serifs(shape)};
}

Verdict shape_L(const LetterShapeContext& shape) {
  const auto slant = armed_stem_slant(shape, min_lean);
  if (!slant) return rejected;
  return ShapeReading{slant, arms_have_serifs(shape) ? MARK_SERIF : mark_without_serifs(shape, *slant)};
}

Verdict shape_H(const LetterShapeContext& shape) {
  const Polyline& ink = shape.row_ink().fine;
  const std::vector<InkHill> bands = thick_bands(ink);
  const auto is_crossbar = [&](const InkHill& band) {
    return between(percent_of(ink.position[band.top], shape.rows() - 1), 30, 70);
  };
  if (std::ranges::count_if(bands, is_crossbar) != 1) return rejected;
  if (bands.size() == 1 && ink.height[bands[0].top] <= 3) return rejected;  // pixels, too few for two stems and a bar

  const int slant = two_sided_slant(stem_edge(shape.left().fine, lenient_edge).mean_direction,
                                    stem_edge(shape.right().fine, lenient_edge).mean_direction);
  const bool serifs =
      bands.size() == 3 &&
      hangs_from_serif(shape, {ink.position[bands[0].feet.to], ink.position[bands[1].feet.from]}, Thinness::normal);
  return ShapeReading{slant, serifs ? MARK_SERIF : mark_without_serifs(shape, slant)};
}

Verdict shape_K(const LetterShapeContext& shape) {
  const Peaks openings = clear_notches(shape.bottom());
  if (openings.size() != 1) return rejected;

  // A left edge that leans more than type does is believed only where a column beside it is full.
  const int slant = -stem_edge(shape.left().fine).mean_direction;
  const Polyline& columns = shape.column_ink().fine;
  const int fullest_at_left = sb_max(columns.height, 0, prof_last_le(columns, shape.of_width(20)));
  if (!between(slant, -10, 25) && fullest_at_left < shape.rows() - 2) return rejected;

  const int max_ragged_edge = shape.rows() < 15 ? 1 : 2;  // in pixels, below which the opening has not yet begun
  const auto beside_opening = sb_last_le(shape.bottom().depth.height, 1, openings[0], max_ragged_edge);
  const int leg_rows = shape.bottom().fine.height[beside_opening ? *beside_opening + 1 : 0];
  if (leg_rows < 3) return rejected;  // too low an opening to compare the legs with their feet
  const RowRange legs{shape.rows() - leg_rows, shape.rows() - 1};
  const bool serifs = stands_on_serif(shape, legs, legs.first, Thinness::normal);
  return ShapeReading{slant, serifs ? MARK_SERIF : mark_without_serifs(shape)};
}

Verdict shape_M(const LetterShapeContext& shape) {
  const StemEdge left = stem_edge(shape.left().fine, strict_edge), right = stem_edge(shape.right().fine, strict_edge);
  return ShapeReading{two_sided_slant(left.mean_direction, right.mean_direction), mark_without_serifs(shape)};
}

Verdict shape_N(const LetterShapeContext& shape) {
  constexpr int max_drift = 15;  // in degrees; an "A" or a "V" has 35 to 40
  if (std::abs(margin_drift(shape)) > max_drift) return rejected;
  const StemEdge left = stem_edge(shape.left().fine, strict_edge), right = stem_edge(shape.right().fine, strict_edge);
  return ShapeReading{two_sided_slant(left.direction, right.direction),
                      notch_area(shape.left()) == 0 ? MARK_SANS : MARK_NONE};
}

Verdict shape_R(const LetterShapeContext& shape) {
  constexpr int min_serif_length = 13;  // in percent of the width, to the left of the stem
  const int slant = -stem_edge(shape.left().fine).direction;
  const bool serifs = slant <= 5 && percent_of(deepest_notch(shape.left()), shape.width() - 1) >= min_serif_length;
  return ShapeReading{slant, stem_at_left_border(shape) ? MARK_SANS : serif_if(serifs)};
}

Verdict shape_T(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const auto underside = sb_first_ge(left.direction, 0, left.last - 1, arm_underside_direction(shape.width()));
  if (!underside) return rejected;
  const int stem = sb_argmax_first(left.run, *underside, left.last - 1);
  if (!between(left.direction[stem], -25, 10)) return rejected;

  // A serif that hangs far down from the arm hides the stem, and gives the slant in its place.
  const int above = sb_argmax_first(left.run, 0, *underside - 1);
  const int edge = above >= 0 && left.run[above] > left.run[stem] ? above : stem;
  const int foot = shape.of_rows(75);
  return ShapeReading{-left.direction[edge],
                      serif_if(stands_on_serif(shape, {shape.rows() / 2, foot}, foot, Thinness::lenient))};
}

Verdict shape_extra_a(const LetterShapeContext& shape) {
  return ShapeReading{-stem_edge(shape.left().fine).direction,
                      has_raised_tail(shape) ? MARK_FORM : serif_or_sans(lower_stem_on_serif(shape, Thinness::normal))};
}

Verdict shape_extra_b(const LetterShapeContext& shape) {
  return ShapeReading{.mark = serif_or_sans(lower_stem_on_serif(shape, Thinness::strict))};
}

}  // namespace zelk::style
