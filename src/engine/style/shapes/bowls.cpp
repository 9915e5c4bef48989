// Slant and serifs of the letters that are a stem with a bowl: "b", "d", "P", "p" and "q".

#include <algorithm>

#include "engine/style/glyph/background_walks.h"
#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

// In degrees from the vertical.
constexpr int bowl_wall = 51;        // from this direction on, an edge is the top or the underside of a bowl
constexpr int max_shoulder = -36;    // up to here, it comes out to a bowl and does not just lean
constexpr int min_stem_slant = -13;  // a right edge that leans further to the left is no stem

// The vertex at which the edge beside an ascender has stepped back from the border.
std::optional<int> ascender_start(const Polyline& side) {
  for (int segment = -1; segment < side.last; ++segment)
    if (side.direction_from_outside(segment) >= bowl_wall) return segment + 1;
  return std::nullopt;
}

// The segment below that on which the bowl comes out. The very first is the slope of a serif, and stands for none.
int bowl_top_segment(const Polyline& side, int ascender) {
  return sb_first_le(side.direction, std::max(ascender, 1), side.last - 1, -bowl_wall).value_or(0);
}

// The one notch under a "b", which is vertex 0 when there is none. The spur of the stem may make a slight second one.
std::optional<int> notch_under_bowl(const LetterShapeContext& shape) {
  constexpr int max_notch_area = 10;  // in percent of the glyph's box; a "b" has up to 2, an "h" without serifs over 30
  const EdgeProfile& bottom = shape.bottom();
  const Peaks notches = poly_peaks(bottom.depth);
  if (notch_area(bottom) > max_notch_area || notches.size() > 2) return std::nullopt;
  if (notches.size() == 2) {
    const int spur = notches[0], depth = bottom.depth.height[spur];
    if (depth > 1 || depth + 1 >= bottom.fine.height[spur] || bottom.fine.position[spur] >= shape.width() / 4)
      return std::nullopt;
  }
  return notches.empty() ? 0 : notches.back();
}

// From the notch the background leads far up and to the right, into the bowl.
bool bowl_is_open_below(const LetterShapeContext& shape, int notch, int bowl_top) {
  const Polyline& depth = shape.bottom().depth;
  const GlyphPoint start{shape.rows() - 1 - depth.height[notch], depth.position[notch]};
  const GlyphPoint end = glyph_corner_walk(shape.glyph.bitmap, start, Corner::top_right);
  return end.column > start.column && end.row < shape.rows() - percent_part(start.row - bowl_top, 70);
}

struct LeftBowl {
  const Polyline& side;
  int ascender = 0;
  int top = 0;
};

std::optional<LeftBowl> find_left_bowl(const EdgeProfile& left) {
  for (const Polyline* side : {&left.fine, &left.coarse}) {
    const auto ascender = ascender_start(*side);
    if (!ascender) continue;
    const int top = bowl_top_segment(*side, *ascender);
    if (poly_no_left_turn(*side, top, side->last)) return LeftBowl{*side, *ascender, top};
  }
  return std::nullopt;
}

// The bowl is round and starts at about the x-height, and the ascender above it stands on the right.
bool is_bowl_of_d(const LetterShapeContext& shape, const LeftBowl& bowl) {
  constexpr int max_round_turn = 84;         // in degrees; a squarer shoulder is no bowl
  constexpr int min_three_stroke_rows = 34;  // in percent; a "d" has two strokes there, its bowl and its stem
  const Polyline& side = bowl.side;
  const int top_row = side.position[bowl.top];
  if (bowl.ascender == bowl.top || side.turn[bowl.top + 1] > max_round_turn) return false;
  if (8 * top_row < shape.rows() || 5 * top_row > 3 * shape.rows()) return false;
  if (7 * side.position[bowl.ascender] > shape.rows()) return false;
  if (!between(side.height[bowl.top], shape.width() / 2, shape.width() - 1)) return false;
  const int widest_row = side.position[sb_argmin_first(side.height, 0, side.last)];
  return histogram_percent<5>(shape.row_runs().between(top_row, widest_row)).share[3] < min_three_stroke_rows &&
         sb_min(side.height, 0, bowl.top) >= shape.of_width(25);
}

struct RightBowl {
  int bottom_row = 0;
  bool cursive = false;  // the stem rises above the bowl, as in an italic "p"
};

std::optional<RightBowl> find_right_bowl(const Polyline& side, int serif_rows) {
  const bool ends_clear_of_border = angle_of(1, -side.height[side.last]) <= -bowl_wall;
  const int foot =
      ends_clear_of_border ? side.last : sb_last_le(side.direction, 1, side.last - 1, -bowl_wall).value_or(0);
  const auto underside = sb_last_ge(side.direction, 2, foot - 2, bowl_wall);
  if (!underside) return std::nullopt;
  const int bottom = *underside + 1;
  if (poly_no_left_turn(side, 0, bottom)) return RightBowl{side.position[bottom]};

  const int top = sb_first_le(side.direction, 1, foot - 2, max_shoulder).value_or(foot - 1);
  if (side.position[top] >= serif_rows || !poly_no_left_turn(side, top, bottom)) return std::nullopt;
  return RightBowl{side.position[bottom], true};
}

std::optional<RightBowl> find_right_bowl(const LetterShapeContext& shape) {
  if (const auto bowl = find_right_bowl(shape.right().fine, shape.of_rows(20))) return bowl;

  // What still cuts inwards above the bowl on the coarse polyline is no serif.
  const Polyline& coarse = shape.right().coarse;
  const auto bowl = find_right_bowl(coarse, shape.of_rows(20));
  if (bowl && bowl->cursive) {
    const int top = sb_first_le(coarse.direction, 1, coarse.last, max_shoulder).value_or(coarse.last);
    if (sb_max(coarse.direction, 0, top) > 40) return std::nullopt;
  }
  return bowl;
}

}  // namespace

Verdict shape_b(const LetterShapeContext& shape) {
  const Polyline& right = shape.right().fine;
  const auto ascender = ascender_start(right);
  if (!ascender) return rejected;
  const int bowl_top = bowl_top_segment(right, *ascender);
  if (sb_first_ge(right.direction, *ascender, bowl_top > 0 ? bowl_top : right.last, bowl_wall)) return rejected;

  const int slant = -stem_edge(shape.left().fine).direction;
  const auto notch = notch_under_bowl(shape);
  if (!notch) return rejected;
  if (*notch == 0 || !bowl_is_open_below(shape, *notch, right.position[bowl_top])) return ShapeReading{slant};
  // That is an "h": an italic one, whose leg curls in, if it leans enough.
  return slant >= 16 ? Verdict({slant, MARK_FORM}) : rejected;
}

Verdict shape_d(const LetterShapeContext& shape) {
  const Polyline& left = shape.left().fine;
  if (left.last == 0) return rejected;
  // Under the bowl the left edge ends at once. A long end after a hollow is a foot of its own.
  if (left.run[left.last - 1] > shape.of_width(12) && left.turn[left.last - 1] < 0) return rejected;
  const auto bowl = find_left_bowl(shape.left());
  if (!bowl || !is_bowl_of_d(shape, *bowl)) return rejected;

  const int slant = longest_direction(shape.right().fine);
  if (!between(slant, min_stem_slant, 30)) return rejected;
  const int bowl_top = bowl->side.position[bowl->top];
  const bool serif = hangs_from_serif(shape, {bowl_top - percent_part(bowl_top, 60), bowl_top}, Thinness::lenient);
  return ShapeReading{slant, serif ? MARK_SERIF : mark_without_serifs(shape, slant)};
}

Verdict shape_Pp(const LetterShapeContext& shape) {
  const auto bowl = find_right_bowl(shape);
  const auto stem = long_left_stem(shape);
  if (!bowl || !stem) return rejected;
  if (bowl->cursive) return ShapeReading{-stem->direction, MARK_FORM};
  const RowRange below_bowl{bowl->bottom_row, bowl->bottom_row + 1};
  return ShapeReading{-stem->direction,
                      serif_or_sans(stands_on_serif(shape, below_bowl, below_bowl.last, Thinness::lenient))};
}

Verdict shape_q(const LetterShapeContext& shape) {
  const Polyline& right = shape.right().fine;
  const int stem = poly_longest_run(right);
  if (percent_of(right.run[stem], shape.rows()) < 35 || !between(right.direction[stem], min_stem_slant, 26))
    return rejected;
  return ShapeReading{right.direction[stem]};
}

}  // namespace zelk::style
