// Slant and serifs of the letters that stand on two or three legs, "h", "k", "m" and "n", and of "U" and "u".

#include <algorithm>
#include <cstdlib>

#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

// In degrees from the vertical. A steeper part of the right edge is the top of an ascender, an arch or an arm.
constexpr int max_stem_slope = 50;

// "h"

// The arch of an italic "h" leaves the stem low and at a sharp angle, or its leg ends in an upturned tail.
bool has_cursive_arch(const LetterShapeContext& shape, VertexRange ascender, int stem_direction) {
  // In degrees. An upright arch turns off the stem by 90 at most. To turn further, the edge must first run into the
  // crotch between the two, away from the stem's own direction.
  constexpr int max_turn_from_crotch = -120;
  constexpr int max_turn_from_slope = -50;
  constexpr int min_crotch_slope = 30;
  constexpr int min_tail_slope = 31, max_tail_slope = 49;  // from the baseline
  const Polyline &right = shape.right().fine, &bottom = shape.bottom().fine;
  if (ascender.to - ascender.from >= 2) {
    if (right.turn[ascender.to] < max_turn_from_crotch) return true;
    for (int vertex = 1; vertex < ascender.to; ++vertex)
      if (right.turn[vertex] < max_turn_from_slope && right.direction[vertex - 1] + stem_direction > min_crotch_slope)
        return true;
  }
  const auto toe = sb_last_le(bottom.height, 1, bottom.last, 1);
  return toe && bottom.run[*toe] >= 3 && between(bottom.direction[*toe], min_tail_slope, max_tail_slope);
}

// One can look up between the legs for a third of their height. Serifs that have run together bar the view.
bool legs_stand_apart(const LetterShapeContext& shape, int arch_row) {
  constexpr int min_wall_slope = 40;  // in degrees, on both sides of the gap
  const EdgeProfile& bottom = shape.bottom();
  const auto gap = poly_find_notch(bottom.depth, 0, min_wall_slope, 1, shape.width());
  return gap && std::max(bottom.fine.height[gap->from], bottom.fine.height[gap->to]) >
                    percent_part(shape.rows() - arch_row, 33);
}

// "n"

// Only the two upright stems of an "n" fill their columns.
bool has_two_full_columns(const LetterShapeContext& shape) {
  const Polyline& ink = shape.column_ink().fine;
  const int full = shape.of_rows(90);
  int stems = 0;
  bool in_stem = false;
  for (int vertex = 0; vertex <= ink.last; ++vertex) {
    if (!in_stem && ink.height[vertex] > full) ++stems;
    in_stem = in_stem ? ink.height[vertex] >= full : ink.height[vertex] > full;
  }
  return ink.vertices() >= 3 && stems == 2;
}

// The left edge of an upright "n" is deeply hollow between its serifs. Otherwise its right edge has to tell.
bool n_is_upright(const LetterShapeContext& shape) {
  constexpr int min_hollow_area = 9;     // in percent of the glyph's box; italics have about 5, faces without serifs 0
  constexpr int min_large_rows = 24;     // with fewer, serifs are a pixel or two long and the hollow is too shallow
  constexpr int min_upright_turn = -70;  // in degrees; a serif's bracket turns less
  const Polyline &left = shape.left().fine, &right = shape.right().fine;
  const int leg = poly_longest_run(right);
  if (right.run[leg] > shape.rows() / 2 && right.direction[leg] < 5) return true;
  const bool small_and_upright = shape.rows() < min_large_rows && has_two_full_columns(shape);
  if (!small_and_upright && notch_area(shape.left()) < min_hollow_area) return false;

  // Under the entry hook of an italic the left edge turns sharply.
  const int quarter = shape.rows() / 4;
  const int from = prof_first_ge(left, quarter), to = prof_last_le(left, shape.rows() - quarter);
  return from > to || left.turn[sharpest_hollow(left, from, to)] >= min_upright_turn;
}

// An entry hook takes up to 30 % of the rows and a foot the last 30 %. What lies between them is the stem, even where
// it bends. A part of the edge that runs in by 55 degrees or more belongs to a hook.
int slant_of_n(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const int stem = poly_longest_run(left);
  if (stem < left.last && left.position[stem + 1] < shape.of_rows(70))
    return -poly_mean_dir(left, stem, prof_first_ge(left, shape.of_rows(70)));
  const bool bends_without_hook = percent_of(left.position[stem], shape.width()) > 30 && left.turn[stem] < -15 &&
                                  sb_max(left.direction, 0, stem - 1) < 55;
  if (bends_without_hook) return -poly_mean_dir(left, prof_last_le(left, shape.of_rows(30)), stem + 1);
  return -left.direction[stem];
}

// Sheared upright, the right leg has no deep hollow and there is room between the outer edges of the legs.
bool is_upright_n(const LetterShapeContext& upright) {
  if (percent_of(deepest_notch(upright.right()), upright.width()) > 20) return false;
  const Polyline &left = upright.left().fine, &right = upright.right().fine;
  const int first_column = std::max(left.height[prof_last_le(left, upright.rows() / 2)] - 1, 0);
  const int last_column = upright.width() - std::max<int>(right.height[prof_first_ge(right, upright.of_rows(40))], 1);
  return first_column < last_column;
}

// The legs are bare from below the arch to 70 % of the way down, and the serifs lie under that.
bool legs_stand_on_serifs(const LetterShapeContext& shape, Thinness thinness) {
  return stands_on_serif(shape, {shape.of_rows(55), shape.of_rows(70)}, shape.of_rows(70), thinness);
}

// "U" and "u"
//
// Each side of a "u" has a long straight part, the stem, which leans no more than type does. An "o" has a shorter
// one, the sides of a "v" run inwards all the way, and other letters stick out at the shoulder or the foot. Directions
// are in degrees and positive where a side runs inwards on its way down: an italic does so on the right, and runs
// outwards on the left. Lengths are in percent of the rows.

bool has_crack(const Polyline& side, int sharpest_turn) {
  if (side.last < 2) return false;
  const int hollow = sharpest_hollow(side, 1, side.last - 1);
  return side.turn[hollow] <= sharpest_turn && is_crack(side, hollow);
}

// Low down, the left edge comes out again as at the foot of an "n" or the bowl of an "a".
bool left_side_has_foot(const LetterShapeContext& shape) {
  // An italic stem runs outwards too, but less steeply or without a turn.
  constexpr int max_foot_direction = -30;  // anywhere in the lower half
  constexpr int max_toe_direction = -20;   // after as sharp a turn, near the baseline
  const Polyline& left = shape.left().fine;
  int hollow = std::max(left.last - 1, 0);
  while (hollow > 0 && left.turn[hollow] > 0) --hollow;
  if (left.direction[hollow] < max_foot_direction && left.position[hollow] > shape.rows() / 2) return true;
  for (int segment = 1; segment < left.last; ++segment)
    if (left.position[segment + 1] > shape.of_rows(85) && left.turn[segment] < max_toe_direction &&
        left.direction[segment] < max_toe_direction)
      return true;
  return false;
}

// A side without hollows might be that of an "o", and is held to stricter limits.
bool is_left_side_of_u(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const bool convex = poly_convex(left);
  const int min_stem_length = convex ? 38 : 25;
  const int min_direction = -30, max_direction = convex ? 15 : 26;
  constexpr int min_round_deviation = 26;  // of the whole side from its stem; an "o" has 20 to 32, a "u" about 10
  constexpr int min_turn_below_stem = -15;
  constexpr int max_shoulder_direction = -35;
  constexpr int max_mean_direction = 22;  // a "u" has about 10, a "v" 20 to 27
  constexpr int max_crack_turn = -119;

  const int stem = poly_longest_run(left), direction = left.direction[stem];
  if (percent_of(left.run[stem], shape.rows()) < min_stem_length || !between(direction, min_direction, max_direction))
    return false;
  if (convex && poly_mean_dev(left, 0, left.last, direction) >= min_round_deviation) return false;
  if (stem < left.last - 1 && poly_mean_dir(left, stem + 1, left.last) - direction < min_turn_below_stem) return false;
  const bool round_shoulder = convex && poly_mean_dir(left, prof_last_le(left, 1), stem) < max_shoulder_direction &&
                              left.position[stem] > shape.of_rows(12);
  return !round_shoulder && mean_direction(left) <= max_mean_direction && !has_crack(left, max_crack_turn) &&
         !left_side_has_foot(shape);
}

bool is_right_side_of_u(const LetterShapeContext& shape) {
  constexpr int min_mean_direction = -18;
  constexpr int max_crack_turn = -111;
  const Polyline& right = shape.right().fine;
  if (mean_direction(right) < min_mean_direction || has_crack(right, max_crack_turn)) return false;
  // A stem that turns outwards in its upper half is an ascender over a bowl or an arch.
  if (right.position[1] < shape.rows() / 2 && right.turn[1] < -35 && right.direction[0] < 25) return false;

  const bool convex = poly_convex(right);
  const int min_stem_length = convex ? 35 : 25, max_direction = convex ? 22 : 36;
  constexpr int min_round_deviation = 24;  // as on the left
  const int stem = poly_longest_run(right), direction = right.direction[stem];
  const int length = percent_of(right.run[stem], shape.rows());
  const int min_direction = length > 60 ? -13 : -20;
  if (length < min_stem_length || !between(direction, min_direction, max_direction)) return false;
  if (convex && poly_mean_dev(right, 0, right.last, direction) >= min_round_deviation) return false;

  const int middle = prof_last_le(right, shape.rows() / 2);
  const bool has_waist = right.height[middle] > shape.rows() / 4 &&
                         sb_argmin_first(right.height, 0, right.last) < middle &&
                         sb_argmin_first(right.height, middle, right.last) > middle;
  return !has_waist;
}

}  // namespace

Verdict shape_h(const LetterShapeContext& shape) {
  constexpr int max_three_stroke_rows = 15;  // in percent; more show the tail of an italic beside the legs
  constexpr int max_serif_turn = -25;        // in degrees, where the right edge comes out at the foot
  const Polyline& right = shape.right().fine;
  // Without a fifth of the rows above its arch, it is an "n".
  const auto ascender = poly_find_notch(right, -1, max_stem_slope, shape.of_rows(20), shape.of_rows(62));
  const auto stem = long_left_stem(shape);
  if (!ascender || !stem) return rejected;

  const int slant = -stem->direction;
  if (has_cursive_arch(shape, *ascender, stem->direction)) return ShapeReading{slant, MARK_FORM};
  if (!legs_stand_apart(shape, right.position[ascender->to])) return ShapeReading{slant, MARK_SERIF};
  if (shape.row_runs().share[3] > max_three_stroke_rows) return ShapeReading{slant, MARK_FORM};

  const int hollow = sharpest_hollow(right, ascender->to + 1, right.last);
  const bool foot_sticks_out =
      right.turn[hollow] < max_serif_turn && right.position[hollow] > (ascender->to + shape.rows()) >> 1;
  const int foot = shape.of_rows(75);
  const bool serif = foot_sticks_out || stands_on_serif(shape, {shape.of_rows(60), foot}, foot, Thinness::normal);
  return ShapeReading{slant, serif ? MARK_SERIF : mark_without_serifs(shape, slant)};
}

Verdict shape_k(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const bool swung_ascender = left.direction[0] < -30 && left.run[0] > shape.of_rows(12);
  const int min_height = swung_ascender ? 85 : 50;  // in 64ths of the width
  if (64 * shape.rows() / shape.width() < min_height) return rejected;
  const auto ascender = poly_find_notch(shape.right().fine, -1, max_stem_slope, shape.rows() / 5, shape.of_rows(65));
  const StemEdge stem = stem_edge(left);
  if (!ascender || percent_of(stem.length, shape.rows()) < 40) return rejected;

  // In a leaning letter the upper arm hides the crotch between the arms.
  const int slant = -stem.direction;
  const bool leans = slant > 5;
  const auto upright = leans ? made_upright(shape, slant) : std::nullopt;
  const EdgeProfile& right = (upright ? *upright : shape).right();
  const Peaks notches = clear_notches(right);
  const int arm_row = shape.right().fine.position[ascender->to];
  const int* crotch = std::ranges::find_if(notches, [&](int notch) { return right.fine.position[notch] > arm_row; });
  if (crotch == notches.end()) return rejected;

  // Below the crotch a plain "k" has two strokes, its stem and its leg.
  const bool looped = histogram_percent<5>(shape.row_runs().from(right.fine.position[*crotch])).share[3] >= 18;
  ShapeReading reading{slant, swung_ascender || looped ? MARK_FORM : MARK_NONE};
  const EdgeProfile& bottom = shape.bottom();
  constexpr int min_wall_slope = 20;  // in degrees; the leg of a "k" spreads, so one wall of the gap slopes gently
  if (!poly_find_notch(bottom.depth, 0, min_wall_slope, 1, shape.width())) {
    reading.mark = MARK_SERIF;  // the feet have run together
  } else if (!leans) {
    const int gap = sb_argmax_last(bottom.depth.height, 0, bottom.depth.last);
    const int legs = shape.rows() - percent_part(bottom.fine.height[gap], 75);
    if (stands_on_serif(shape, {legs, legs + 1}, legs, Thinness::normal)) {
      reading.mark = MARK_SERIF;
    } else if (stem_at_left_border(shape)) {
      reading.mark = MARK_SANS;
    }
  }
  return reading;
}

Verdict shape_m(const LetterShapeContext& shape) {
  return ShapeReading{.mark = serif_if(legs_stand_on_serifs(shape, Thinness::strict))};
}

Verdict shape_n(const LetterShapeContext& shape) {
  const Polyline& bottom = shape.bottom().depth;
  const bool feet_apart = sb_max(bottom.height, 1, bottom.last - 1) >= 2;
  const int slant = feet_apart && !n_is_upright(shape) ? slant_of_n(shape) : 0;
  // In degrees. In a small letter one ragged pixel changes the slant by several of them.
  const int min_slant = shape.rows() < 22 ? -30 : -15;
  constexpr int max_slant = 35;
  if (!between(slant, min_slant, max_slant)) return rejected;

  // The tail of an italic is a third stroke beside the legs.
  const auto has_tail = [&](int rows) { return histogram_percent<5>(shape.row_runs().from(rows / 2)).share[3] != 0; };
  if (slant <= 2) {
    return ShapeReading{
        0, has_tail(shape.rows()) ? MARK_FORM : serif_or_sans(legs_stand_on_serifs(shape, Thinness::normal))};
  }
  const auto upright = made_upright(shape, slant);
  if (!upright || !is_upright_n(*upright)) return rejected;
  return ShapeReading{slant, has_tail(upright->rows()) ? MARK_FORM : MARK_NONE};
}

Verdict shape_Uu(const LetterShapeContext& shape) {
  const Peaks notches = poly_peaks(shape.bottom().depth);
  if (!is_left_side_of_u(shape) || !is_right_side_of_u(shape) || notches.size() > 2) return rejected;
  const bool head_serifs = hangs_from_serif(shape, {shape.of_rows(33), shape.of_rows(55)}, Thinness::normal);

  // Where each side first turns hollow: under a head serif, or on the right above the foot of a small "u".
  const Polyline &left = shape.left().fine, &right = shape.right().fine;
  const int left_tip = sb_argmin_first(left.height, 0, prof_last_le(left, shape.of_rows(30)));
  const int left_hollow = next_hollow(left, std::max(left_tip, 1)), right_hollow = next_hollow(right, 1);
  if (left.turn[left_hollow] <= 0 && right_hollow < right.last) {
    const int row = right.position[right_hollow];
    if (row > shape.of_rows(55)) return ShapeReading{.mark = serif_if(head_serifs)};
    if (row >= shape.of_rows(30)) {
      // In degrees. So sharp a hollow half-way down is a break.
      if (right.turn[right_hollow] < -120) return rejected;
    } else if (std::abs(left.position[left_hollow] - row) < std::max(3, shape.of_rows(5))) {
      const bool round_bottom = notches.empty() || shape.bottom().depth.height[notches.back()] <= 1;
      if (round_bottom && next_hollow(right, right_hollow + 1) == right.last) return ShapeReading{.mark = MARK_SERIF};
    }
  }
  return ShapeReading{.mark = serif_or_sans(head_serifs)};
}

}  // namespace zelk::style
