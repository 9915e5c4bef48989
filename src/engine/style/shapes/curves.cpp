// Slant, serifs and proportions of the letters without a straight stem: "C", "c", "e", "S" and "s".

#include <algorithm>
#include <utility>

#include "engine/style/glyph/notch_closing.h"
#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

constexpr int thick_bar_flag = 0x8000;

// The bows of an "S" take up most of its width. A serif at the end of one leaves a small notch behind it.
constexpr int min_bow_width = 60;    // in percent of the glyph's
constexpr int max_serif_notch = 15;  // in percent of the rows

// The height of the opening on the right in the high byte, and the ink of the upper right quarter in the low one. Both
// are in pixels of the page.
int measure_opening(const LetterShapeContext& shape, bool thick_bar) {
  const EdgeProfile& right = shape.right();
  const int scale = shape.glyph.bitmap.scale_shift;
  int opening = 0;
  if (const int deepest = poly_highest(right.depth); right.depth.height[deepest] != 0) {
    const int half_way = right.fine.height[deepest] >> 1, row = right.fine.position[deepest];
    opening = sb_first_le(right.values, row, shape.rows() - 1, half_way).value_or(-1) -
              sb_last_le(right.values, 0, row, half_way).value_or(-1);
  }
  const GlyphBitmap quarter =
      glyph_crop(shape.glyph.bitmap, {0, shape.width() / 2, shape.rows() / 2, shape.width() - 1});
  return (std::min(opening << scale, 127) & 0xFF) << 8 | (thick_bar ? thick_bar_flag : 0) |
         std::min(quarter.ink_count() << 2 * scale, 255);
}

// The back of a round letter also leans when its lower end is cut short, so a slight lean needs a full-length end.
std::optional<int> slant_of_back(const LetterShapeContext& shape, int lower_end_column) {
  const int max_slight_lean = shape.rows() < 18 ? 8 : 4;  // in degrees, which are coarser in a small letter
  constexpr int min_full_length = 87;                     // in percent of the width
  const int slant = -mean_direction(shape.left().fine);
  if (slant > max_slight_lean || percent_of(lower_end_column, shape.width()) >= min_full_length) return slant;
  return std::nullopt;
}

enum class Arc { malformed, plain, spurred };

// Whether the top or bottom edge is the arc of an open ring, and whether a spur stands on its end.
Arc arc_side_ok(const EdgeProfile& side) {
  const Polyline& edge = side.fine;
  const int rows = side.span, width = side.length;
  const Peaks notches = poly_peaks(side.depth);
  if (notches.empty()) {
    // An edge that nears its border at 20 to 50 degrees over two thirds of the width is a straight slope, and no arc.
    const Stretch ramp = poly_longest_straight(edge, -35, 15);
    return percent_of(edge.distance(ramp.from, ramp.to), width) < 66 ? Arc::plain : Arc::malformed;
  }

  // Past the end of this arm the edge may drop to the other one, and has to stay there.
  if (notches.size() > 1 || edge.height[notches[0]] > rows / 2) {
    if (sb_min(edge.height, notches[notches.size() > 1 ? 1 : 0], edge.last) < rows / 2) return Arc::malformed;
    if (notches.size() == 1) return Arc::plain;
  }
  // The spur stands at the right end, and the notch before it is shallow.
  const bool behind_spur =
      percent_of(edge.position[notches[0]], width) >= 58 && percent_of(edge.height[notches[0]], rows) <= 15;
  return behind_spur ? Arc::spurred : Arc::malformed;
}

// The least ink between the fullest places before and after `middle`.
std::optional<int> thinnest_between_bulges(const Polyline& ink, int middle) {
  const int first = sb_argmax_first(ink.height, 0, prof_first_ge(ink, middle));
  const int second = sb_argmax_last(ink.height, prof_last_le(ink, middle), ink.last);
  if (first < 0 || first > second) return std::nullopt;
  return sb_min(ink.height, first, second);
}

// Faces with serifs are drawn as with a broad pen: the back of a "c" is thicker than its two arms together.
bool has_stroke_contrast(const LetterShapeContext& shape) {
  const auto back = thinnest_between_bulges(shape.row_ink().fine, shape.width() / 2);
  const auto arms = thinnest_between_bulges(shape.column_ink().fine, shape.width() / 2);
  constexpr int max_even_stroke = 120;  // the back, in percent of the arms
  return back && arms && *back * 100 / std::max(*arms, 1) > max_even_stroke;
}

// An "e" whose mouth has run shut is a ring with a bar across it. Its columns cross 1, 3 and 1 strokes, or 2 where the
// mouth was, and its rows 1, 2, 1, 2 and 1. A "B" or an "8" may do the same, but is narrower, has a flatter side or a
// waist, or no bar in the middle from edge to edge.
bool is_closed_e(const LetterShapeContext& shape) {
  if (!poly_convex(shape.right().coarse) || !poly_convex(shape.top().coarse) || !poly_convex(shape.bottom().coarse))
    return false;
  const int columns = run_signature(shape.column_runs(), shape.of_rows(10));
  if ((columns != 01321 && columns != 0131) || run_signature(shape.row_runs(), 1) != 012121) return false;
  const Polyline& ink = shape.row_ink().fine;
  const int bar = poly_highest(ink);
  return between(100 * shape.rows() / shape.width(), 81, 125) && percent_of(ink.height[bar], shape.width()) >= 95 &&
         mean_steepness(shape.right().fine) >= 16 && between(percent_of(ink.position[bar], shape.rows() - 1), 36, 59);
}

// In what follows, `head` is the part of an "e" above its mouth, transposed: its rows are the letter's columns, and its
// right edge is the underside of the bar.

// The eye is filled with ink, but the head still ends in a long, flat bar under a round top. The limits are in percent,
// and in degrees for directions and steepness. They keep out heads that end in a hook or a slope, as in "c" and "s".
bool has_filled_eye(const LetterShapeContext& shape, MeasuredGlyph& head, int mouth_top) {
  if (head.runs.share[2] > 14 || head.runs.share[3] != 0 || percent_of(mouth_top, shape.rows()) < 33) return false;
  const Polyline& ink = shape.row_ink().fine;
  const auto bar_end = sb_last_le(ink.direction, 1, prof_last_le(ink, mouth_top), -70);
  if (!bar_end) return false;
  // A row just above the mouth that is full of ink is proof enough.
  if (percent_of(sb_max(shape.row_ink().values, 9 * mouth_top / 10, mouth_top - 1), shape.width()) > 82) return true;

  const EdgeProfile& underside = head.right;
  const int columns = head.bitmap.rows;
  const int head_rows = head.bitmap.width - underside.fine.height[prof_last_le(underside.fine, columns / 2)];
  if (percent_of(head_rows, shape.rows()) < 32 || percent_of(ink.height[*bar_end], columns) < 81) return false;
  glyph_row_ink(head);
  const int thickness = sb_max(head.ink.fine.height, prof_last_le(head.ink.fine, columns / 2), head.ink.fine.last);
  return deepest_notch(underside) <= thickness / 4 && percent_of(underside.fine.run[0], thickness) < 80 &&
         mean_steepness(underside.depth) <= 9 && mean_direction(shape.top().fine) >= -9 &&
         mean_steepness(shape.top().fine) > 20;
}

// Columns in the middle of the head cross its top and its bar, and none crosses more.
bool has_open_eye(const MeasuredGlyph& head) {
  const RunCounts& runs = head.runs;
  const Polyline& underside = head.right.coarse;
  return runs.share[2] >= 15 && runs.share[3] == 0 && runs.share[4] == 0 && between(runs.position[2], 35, 70) &&
         poly_no_left_turn(underside, prof_last_le(underside, head.bitmap.rows / 2), underside.last);
}

// The underside of the bar. The hairline of a bar often breaks, so it is mended once before the letter is given up.
std::optional<Polyline> underside_of_eye(const LetterShapeContext& shape, RowRange mouth) {
  MeasuredGlyph head{glyph_crop(shape.transposed.bitmap, {0, 0, shape.width() - 1, mouth.last})};
  const auto shows_eye = [&] {
    glyph_crossings(head);
    profile_build(head, GlyphSide::right);
    return has_filled_eye(shape, head, mouth.first) || has_open_eye(head);
  };
  if (shows_eye() || (profile_close_notch(head, GlyphSide::right) && shows_eye())) return head.right.fine;
  return std::nullopt;
}

// The column in which the round lower stroke of an "e" ends.
std::optional<int> end_of_lower_stroke(const LetterShapeContext& shape, int rows_below_mouth) {
  constexpr int min_end = 55;  // in percent of the width
  const EdgeProfile& bottom = shape.bottom();
  const auto stroke = part_within(bottom.fine, rows_below_mouth),
             outline = part_within(bottom.coarse, rows_below_mouth);
  if (!stroke || percent_of(bottom.fine.position[stroke->to], shape.width()) < min_end) return std::nullopt;
  if (outline && !poly_no_left_turn(bottom.coarse, 0, outline->to)) return std::nullopt;
  return bottom.fine.position[stroke->to];
}

// The second of the three strokes that a column in the middle of an "e" crosses.
bool has_thick_bar(const LetterShapeContext& shape) {
  constexpr int min_thickness = 3;  // in pixels
  const RunCounts& runs = shape.column_runs();
  const int column = shape.width() * runs.position[3] / 100;
  if (runs.share[3] == 0 || runs.counts[column] != 3) return false;
  const ConstBitRow pixels = shape.transposed.bitmap.row(column);
  const int limit = shape.rows() - 1;
  const int eye = bits_find_white_fwd(pixels, bits_find_black_fwd(pixels, 0, limit), limit);
  const int bar = bits_find_black_fwd(pixels, eye, limit);
  return bits_find_white_fwd(pixels, bar, limit) - bar >= min_thickness;
}

struct UpperBow {
  int steepness = 0;
  int offset = 0;  // of its middle from the glyph's, in half pixels
};

// The top of an "S" is wide, and has at most the small notch behind a serif.
std::optional<UpperBow> upper_bow(const LetterShapeContext& shape) {
  const EdgeProfile& top = shape.top();
  const auto bow = part_within(top.fine, shape.of_rows(40));
  if (!bow) return std::nullopt;
  const int from = std::max(bow->from - 1, 0), to = std::min(bow->to + 1, top.fine.last);
  if (percent_of(top.fine.distance(from, to), shape.width()) < min_bow_width) return std::nullopt;

  if (const Peaks notches = poly_peaks(top.depth); !notches.empty() && notches.back() > from) {
    if (percent_of(top.depth.height[notches.back()], shape.rows()) > max_serif_notch ||
        percent_of(top.depth.position[notches.back()], shape.width()) < 40)
      return std::nullopt;
  }
  return UpperBow{poly_mean_absdir(top.fine, bow->from, bow->to),
                  top.fine.position[from] + top.fine.position[to] + 1 - shape.width()};
}

// The same for the bottom, whose serif is on the left.
std::optional<int> lower_bow_steepness(const LetterShapeContext& shape) {
  const Polyline &envelope = shape.bottom().envelope, &depth = shape.bottom().depth;
  const auto lower_half = part_within(envelope, shape.of_rows(50)), bow = part_within(envelope, shape.of_rows(40));
  if (!lower_half || !bow) return std::nullopt;
  const int end = std::min(lower_half->to + 1, envelope.last);
  if (percent_of(envelope.position[end], shape.width()) < min_bow_width) return std::nullopt;

  const auto spoils_bow = [&](int notch) {
    return notch < end && (percent_of(depth.height[notch], shape.rows()) > max_serif_notch ||
                           percent_of(depth.position[notch], shape.width()) > 60);
  };
  if (std::ranges::any_of(poly_peaks(depth), spoils_bow)) return std::nullopt;
  return poly_mean_absdir(envelope, bow->from, lower_half->to);
}

// The lean of the line through the middles of the two bows, when the upper one is clear of the left border.
std::optional<int> slant_through_bows(const LetterShapeContext& shape, int left_hollow, int right_hollow) {
  const Polyline &left = shape.left().fine, &right = shape.right().fine;
  const auto middle = [&](int left_vertex, int right_vertex) {
    return std::pair((left.position[left_vertex] + right.position[right_vertex]) >> 1,
                     (left.height[left_vertex] + shape.width() - right.height[right_vertex]) >> 1);
  };
  const int upper_left = sb_argmin_first(left.height, 0, left_hollow);
  if (left.height[upper_left] < 2) return std::nullopt;
  const auto [upper_row, upper_column] = middle(upper_left, sb_argmin_first(right.height, 0, right_hollow));
  const auto [lower_row, lower_column] = middle(sb_argmin_last(left.height, left_hollow, left.last),
                                                sb_argmin_last(right.height, right_hollow, right.last));
  return -angle_between(upper_row, upper_column, lower_row, lower_column);
}

}  // namespace

Verdict shape_Cc(const LetterShapeContext& shape) {
  const Polyline& bottom = shape.bottom().fine;
  const auto lower_end = sb_last_le(bottom.height, 1, bottom.last, shape.rows() / 2);
  const Arc upper_arc = arc_side_ok(shape.top());
  if (!lower_end || upper_arc == Arc::malformed || arc_side_ok(shape.bottom()) == Arc::malformed) return rejected;
  return ShapeReading{slant_of_back(shape, bottom.position[*lower_end]),
                      serif_if(upper_arc == Arc::spurred || has_stroke_contrast(shape)), measure_opening(shape, false)};
}

Verdict shape_e(const LetterShapeContext& shape) {
  const EdgeProfile& right = shape.right();
  const Peaks hollows = poly_peaks(right.depth);
  if (hollows.empty() && is_closed_e(shape)) return ShapeReading{.measure = measure_opening(shape, false)};
  if (hollows.size() != 1) return rejected;

  const int mouth = right.fine.rise[hollows[0]] == 0 ? hollows[0] + 1 : hollows[0];
  const int mouth_row = right.fine.position[mouth], mouth_depth = right.depth.height[mouth];
  constexpr int min_mouth_depth = 25;  // in percent of the width
  if (percent_of(mouth_depth, shape.width()) < min_mouth_depth || mouth_depth == shape.width()) return rejected;
  const auto lower_end = end_of_lower_stroke(shape, shape.rows() - 1 - mouth_row);
  if (!lower_end) return rejected;
  const auto underside = underside_of_eye(shape, {right.fine.position[hollows[0]], mouth_row});
  if (!underside) return rejected;

  // The bar of an italic "e" climbs to the right, by more than 20 degrees.
  const int bar_slope =
      poly_mean_dir(*underside, prof_last_le(*underside, shape.width() - 1 - mouth_depth), underside->last);
  const auto slant = slant_of_back(shape, *lower_end);
  return ShapeReading{slant, slant >= 6 && bar_slope > 20 ? MARK_FORM : MARK_NONE,
                      measure_opening(shape, has_thick_bar(shape))};
}

Verdict shape_Ss(const LetterShapeContext& shape) {
  const Peaks left_hollows = poly_peaks(shape.left().depth), right_hollows = poly_peaks(shape.right().depth);
  if (left_hollows.size() != 1 || right_hollows.size() != 1) return rejected;
  const auto upper = upper_bow(shape);
  const auto lower_steepness = lower_bow_steepness(shape);
  if (!upper || !lower_steepness) return rejected;

  // The two bows can be compared only in an upright letter; 0 says that they were not.
  const auto slant = slant_through_bows(shape, left_hollows[0], right_hollows[0]);
  int difference = *lower_steepness != upper->steepness ? *lower_steepness - upper->steepness : 1;
  constexpr int max_upright_slant = 9;  // in degrees
  if (slant > max_upright_slant || upper->offset >= shape.of_width(15)) difference = 0;
  const int hook_rows = rows_with_two_runs(shape, 0, shape.right().fine.position[right_hollows[0]]);
  return ShapeReading{.slant = slant, .measure = hook_measure(shape, hook_rows, difference)};
}

}  // namespace zelk::style
