// Slant and serifs of the letters that stand on two or three legs, "h", "k", "m" and "n", and of "U" and "u".

#include <algorithm>
#include <cstdlib>

#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

// "h"

// The arch of an italic "h" leaves the stem low and at a sharp angle, or its leg ends in an upturned tail.
bool has_cursive_arch(const LetterShapeContext& shape, VertexRange ascender, int stem_direction) {
  const Polyline &right = shape.right().fine, &bottom = shape.bottom().fine;
  if (ascender.to - ascender.from >= 2) {
    if (right.turn[ascender.to] < -120) return true;
    for (int vertex = 1; vertex < ascender.to; ++vertex)
      if (right.turn[vertex] < -50 && right.direction[vertex - 1] + stem_direction > 30) return true;
  }
  const auto toe = sb_last_le(bottom.height, 1, bottom.last, 1);
  return toe && bottom.run[*toe] >= 3 && between(bottom.direction[*toe], 31, 49);
}

// One can look up between the legs for a third of their height. Serifs that have run together bar the view.
bool legs_stand_apart(const LetterShapeContext& shape, int arch_row) {
  const EdgeProfile& bottom = shape.bottom();
  const auto gap = poly_find_notch(bottom.depth, 0, 40, 1, shape.width());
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
  const Polyline &left = shape.left().fine, &right = shape.right().fine;
  const int leg = poly_longest_run(right);
  if (right.run[leg] > shape.rows() / 2 && right.direction[leg] < 5) return true;
  const bool small_and_upright = shape.rows() < 24 && has_two_full_columns(shape);
  if (!small_and_upright && notch_area(shape.left()) < 9) return false;

  // Under the entry hook of an italic the left edge turns sharply.
  const int quarter = shape.rows() / 4;
  const int from = prof_first_ge(left, quarter), to = prof_last_le(left, shape.rows() - quarter);
  return from > to || left.turn[sharpest_hollow(left, from, to)] >= -70;
}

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

bool legs_stand_on_serifs(const LetterShapeContext& shape, Thinness thinness) {
  return stands_on_serif(shape, {shape.of_rows(55), shape.of_rows(70)}, shape.of_rows(70), thinness);
}

// "U" and "u"

bool has_crack(const Polyline& side, int sharpest_turn) {
  if (side.last < 2) return false;
  const int hollow = sharpest_hollow(side, 1, side.last - 1);
  return side.turn[hollow] <= sharpest_turn && is_crack(side, hollow);
}

// Low down, the left edge comes out again as at the foot of an "n" or the bowl of an "a".
bool left_side_has_foot(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  int hollow = std::max(left.last - 1, 0);
  while (hollow > 0 && left.turn[hollow] > 0) --hollow;
  if (left.direction[hollow] < -30 && left.position[hollow] > shape.rows() / 2) return true;
  for (int segment = 1; segment < left.last; ++segment)
    if (left.position[segment + 1] > shape.of_rows(85) && left.turn[segment] < -20 && left.direction[segment] < -20)
      return true;
  return false;
}

// A side without hollows might be that of an "o", and is held to stricter limits.
bool is_left_side_of_u(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const bool convex = poly_convex(left);
  const int stem = poly_longest_run(left), direction = left.direction[stem];
  if (percent_of(left.run[stem], shape.rows()) < (convex ? 38 : 25) || !between(direction, -30, convex ? 15 : 26))
    return false;
  if (convex && poly_mean_dev(left, 0, left.last, direction) >= 26) return false;
  if (stem < left.last - 1 && poly_mean_dir(left, stem + 1, left.last) - direction < -15) return false;
  const bool round_shoulder =
      convex && poly_mean_dir(left, prof_last_le(left, 1), stem) < -35 && left.position[stem] > shape.of_rows(12);
  return !round_shoulder && mean_direction(left) <= 22 && !has_crack(left, -119) && !left_side_has_foot(shape);
}

bool is_right_side_of_u(const LetterShapeContext& shape) {
  const Polyline& right = shape.right().fine;
  if (mean_direction(right) < -18 || has_crack(right, -111)) return false;
  if (right.position[1] < shape.rows() / 2 && right.turn[1] < -35 && right.direction[0] < 25) return false;

  const bool convex = poly_convex(right);
  const int stem = poly_longest_run(right), direction = right.direction[stem];
  const int length = percent_of(right.run[stem], shape.rows());
  if (length < (convex ? 35 : 25) || !between(direction, length > 60 ? -13 : -20, convex ? 22 : 36)) return false;
  if (convex && poly_mean_dev(right, 0, right.last, direction) >= 24) return false;

  const int middle = prof_last_le(right, shape.rows() / 2);
  const bool has_waist = right.height[middle] > shape.rows() / 4 &&
                         sb_argmin_first(right.height, 0, right.last) < middle &&
                         sb_argmin_first(right.height, middle, right.last) > middle;
  return !has_waist;
}

}  // namespace

Verdict shape_h(const LetterShapeContext& shape) {
  const Polyline& right = shape.right().fine;
  const auto ascender = poly_find_notch(right, -1, 50, shape.of_rows(20), shape.of_rows(62));
  const auto stem = long_left_stem(shape);
  if (!ascender || !stem) return rejected;

  const int slant = -stem->direction;
  if (has_cursive_arch(shape, *ascender, stem->direction)) return ShapeReading{slant, MARK_FORM};
  if (!legs_stand_apart(shape, right.position[ascender->to])) return ShapeReading{slant, MARK_SERIF};
  if (shape.row_runs().share[3] > 15) return ShapeReading{slant, MARK_FORM};

  const int hollow = sharpest_hollow(right, ascender->to + 1, right.last);
  const bool foot_sticks_out = right.turn[hollow] < -25 && right.position[hollow] > (ascender->to + shape.rows()) >> 1;
  const int foot = shape.of_rows(75);
  const bool serif = foot_sticks_out || stands_on_serif(shape, {shape.of_rows(60), foot}, foot, Thinness::normal);
  return ShapeReading{slant, serif ? MARK_SERIF : mark_without_serifs(shape, slant)};
}

Verdict shape_k(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  const bool swung_ascender = left.direction[0] < -30 && left.run[0] > shape.of_rows(12);
  if (64 * shape.rows() / shape.width() < (swung_ascender ? 85 : 50)) return rejected;
  const auto ascender = poly_find_notch(shape.right().fine, -1, 50, shape.rows() / 5, shape.of_rows(65));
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

  const bool looped = histogram_percent<5>(shape.row_runs().from(right.fine.position[*crotch])).share[3] >= 18;
  ShapeReading reading{slant, swung_ascender || looped ? MARK_FORM : MARK_NONE};
  const EdgeProfile& bottom = shape.bottom();
  if (!poly_find_notch(bottom.depth, 0, 20, 1, shape.width())) {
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
  if (!between(slant, shape.rows() < 22 ? -30 : -15, 35)) return rejected;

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
      if (right.turn[right_hollow] < -120) return rejected;
    } else if (std::abs(left.position[left_hollow] - row) < std::max(3, shape.of_rows(5))) {
      const bool round_bottom = notches.empty() || shape.bottom().depth.height[notches.back()] <= 1;
      if (round_bottom && next_hollow(right, right_hollow + 1) == right.last) return ShapeReading{.mark = MARK_SERIF};
    }
  }
  return ShapeReading{.mark = serif_or_sans(head_serifs)};
}

}  // namespace zelk::style
