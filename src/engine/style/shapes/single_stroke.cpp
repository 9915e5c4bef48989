// Slant and serifs of "1", "I" and "l", which are one stem and whatever sticks out at its ends.
//
// The stem is the rows of the commonest stroke width. A leaning glyph is sheared upright. Then each of the four corners
// is measured for how far it reaches out beyond the stem, and the pattern of the long ones tells a plain stroke, a
// flag, serifs and the hooks of an italic apart.

#include <algorithm>
#include <array>
#include <cstdlib>
#include <utility>

#include "engine/style/glyph/background_walks.h"
#include "engine/style/shapes/handlers.h"
#include "engine/style/shapes/shape_features.h"

namespace zelk::style {
namespace {

// Where rows cross two strokes: beside the drooping flag of a "1", or the upturned tail of an italic "l".
enum class Hook { none, top, bottom };

enum StrokeCorner { top_left, bottom_left, top_right, bottom_right };
constexpr int at(StrokeCorner corner) { return 1 << corner; }

struct Stroke {
  Hook hook = Hook::none;
  RowRange rows;
  int width = 0;
};

// By the strokes that the rows cross, from the top down. Changes of one or two rows are ragged edges.
std::optional<Hook> hook_of(const RunCounts& runs) {
  switch (run_signature(runs, 2)) {
    case 01:
      return Hook::none;
    case 012:
      return Hook::bottom;
    case 0121:
      return runs.position[2] <= 50 ? Hook::top : Hook::bottom;
    default:
      return std::nullopt;
  }
}

int stroke_width(const LetterShapeContext& shape, int row) {
  return shape.width() - shape.left().values[row] - shape.right().values[row];
}

using WidthCounts = std::array<std::int8_t, max_glyph_size + 1>;

// The commonest width of the rows that cross one stroke; nothing when one of them has no width.
std::optional<int> commonest_width(const LetterShapeContext& shape, int first_row, int end_row) {
  WidthCounts counts{};
  for (int row = first_row; row < end_row; ++row) {
    if (shape.row_runs().counts[row] != 1) continue;
    if (stroke_width(shape, row) < 1) return std::nullopt;
    ++counts[stroke_width(shape, row)];
  }
  return sb_argmax_first(counts, 1, shape.width());
}

// From the first to the last row of the stem's width, keeping clear of the ends and of the hook.
RowRange stem_rows(const LetterShapeContext& shape, int width, int start, int limit) {
  RowRange rows{start, limit};
  while (rows.first < limit && stroke_width(shape, rows.first) != width) ++rows.first;
  if (rows.first > shape.rows() / 2) rows.last = shape.rows() - 3;
  while (rows.last > start && stroke_width(shape, rows.last) != width) --rows.last;
  return rows;
}

std::optional<Stroke> find_stroke(const LetterShapeContext& shape) {
  const auto hook = hook_of(shape.row_runs());
  if (!hook) return std::nullopt;
  const int forked = third_forked_row(shape, 0).value_or(shape.rows());
  int first_row = 0, end_row = shape.rows();
  int start = shape.of_rows(15), limit = shape.of_rows(85);
  if (hook == Hook::top) {
    start = first_row = sb_first_le(shape.row_runs().counts, forked, shape.rows() - 1, 1).value_or(forked);
  } else if (hook == Hook::bottom) {
    end_row = forked;
    limit = forked - 3;
  }
  const auto width = commonest_width(shape, first_row, end_row);
  if (!width) return std::nullopt;
  const RowRange rows = stem_rows(shape, *width, start, limit);
  if (rows.last - rows.first < shape.of_rows(20)) return std::nullopt;  // too short to take a slant from
  return Stroke{*hook, rows, *width};
}

// The same stroke in the upright copy, which may have been halved.
Stroke stroke_in(const LetterShapeContext& upright, Stroke stroke, int halvings) {
  stroke.rows = {stroke.rows.first >> halvings, std::min(stroke.rows.last >> halvings, upright.rows() - 1)};
  WidthCounts counts{};
  for (int row = stroke.rows.first; row <= stroke.rows.last; ++row)
    if (const int width = stroke_width(upright, row); width > 0) ++counts[width];
  stroke.width = sb_argmax_first(counts, 0, upright.width());
  return stroke;
}

// A stem that leans to the right cannot be at the left border in its upper half, far from the right one.
bool only_seems_to_lean(const LetterShapeContext& shape) {
  const Polyline &left = shape.left().fine, &right = shape.right().fine;
  return sb_min(left.height, 0, prof_last_le(left, shape.rows() / 2)) < 2 &&
         sb_max(right.height, 1, prof_last_le(right, shape.rows() / 2)) > shape.of_width(35);
}

std::optional<int> stem_left_column(const LetterShapeContext& shape, const Stroke& stroke) {
  int sum = 0, count = 0;
  for (int row = stroke.rows.first; row <= stroke.rows.last; ++row) {
    if (stroke_width(shape, row) != stroke.width) continue;
    sum += shape.left().values[row];
    ++count;
  }
  return count > 0 && stroke.width > 0 ? std::optional(round_div(sum, count)) : std::nullopt;
}

// Two reaches that could be the two halves of one serif design. Up to two pixels apart they always are; beyond that the
// longer one may be up to 1.6 times the shorter, or twice if only three pixels part them.
bool reaches_alike(int one, int other) {
  const auto [shorter, longer] = std::minmax(one, other);
  if (longer - shorter < 3) return true;
  return longer <= 2 * shorter && (longer - shorter == 3 || longer <= percent_part(shorter, 160));
}

// The ends of an upright stroke.
class StrokeEnds {
 public:
  StrokeEnds(const LetterShapeContext& original, const LetterShapeContext& upright, const Stroke& stroke, int stem_left)
      : original_(original), shape_(upright), stroke_(stroke) {
    measure_reaches(stem_left);
    measure_top_slope();
  }

  // Three bits for each reach, and four for how steeply the flag droops.
  int measure() const {
    int measure = 0;
    for (int corner = top_left; corner <= bottom_right; ++corner)
      measure |= std::clamp(reach_[corner], 0, 7) << 3 * corner;
    if (top_slope_ < 0 && reach_[top_left] >= std::min(3, stroke_.width))
      measure |= std::min(15, round_div(-top_slope_ * reach_[top_left], stroke_.width)) << 12;
    return measure;
  }

  // Nothing when no "1", "I" or "l" ends like this.
  std::optional<ShapeMark> mark() const {
    if (reach_[shortest_corner()] < -2) return rejected;  // pixels: an end is cut back behind the side of the stem
    switch (pattern()) {
      case 0:
        return plain_stroke();
      case at(top_left):
        return flag_only();
      case at(bottom_left):
        return left_foot_only();
      case at(top_left) | at(bottom_left):
        return left_side_only();
      case at(top_right):
        return longest() <= stroke_.width / 2 ? Mark(MARK_SANS) : rejected;
      case at(bottom_right):
        return tail_only();
      case at(top_left) | at(bottom_right):
        return entry_and_tail();
      case at(bottom_left) | at(bottom_right):
      case at(top_left) | at(bottom_left) | at(bottom_right):
        return full_foot();
      case at(top_right) | at(bottom_right):
        return MARK_NONE;
      case at(top_left) | at(top_right) | at(bottom_right):
        return head_and_tail();
      case every_corner:
        return head_and_foot();
      default:
        return rejected;
    }
  }

 private:
  using Mark = std::optional<ShapeMark>;
  static constexpr int every_corner = at(top_left) | at(bottom_left) | at(top_right) | at(bottom_right);

  // What lies within a fifth of the rows from the top or bottom belongs to that end. A flag droops further, and beside
  // one the foot is allowed more too.
  void measure_reaches(int stem_left) {
    const auto columns_within = [](const Polyline& edge, int height) {
      const VertexRange part = part_within(edge, height).value_or(VertexRange{});
      return std::pair<int, int>(edge.position[part.from], edge.position[part.to]);
    };
    const Polyline &top = shape_.top().fine, &bottom = shape_.bottom().fine;
    const bool flag = stroke_.hook == Hook::top;
    const int stem_right = stem_left + stroke_.width - 1;
    reach_[top_left] = stem_left - columns_within(top, shape_.of_rows(flag ? 60 : 40)).first;
    reach_[bottom_left] = stem_left - columns_within(bottom, shape_.of_rows(20)).first;
    reach_[top_right] = columns_within(top, shape_.of_rows(20)).second - stem_right;
    reach_[bottom_right] = columns_within(bottom, shape_.of_rows(flag ? 30 : 20)).second - stem_right;
  }

  // A narrow glyph has too few columns to show a slope.
  void measure_top_slope() {
    const Polyline& top = shape_.top().fine;
    const auto upper_half = part_within(top, shape_.rows() / 2), head = part_within(top, shape_.of_rows(20));
    if (shape_.rows() <= 3 * shape_.width() && upper_half && head)
      top_slope_ = poly_mean_dir(top, upper_half->from, head->to);
  }

  bool sheared() const { return &original_ != &shape_; }
  ShapeMark form_if_sheared() const { return sheared() ? MARK_FORM : MARK_NONE; }
  int longest_corner() const { return static_cast<int>(std::ranges::max_element(reach_) - reach_.begin()); }
  int shortest_corner() const { return static_cast<int>(std::ranges::min_element(reach_) - reach_.begin()); }
  int longest() const { return reach_[longest_corner()]; }
  // A stem that loses a pixel at its end is still a plain stem.
  int shortest() const { return reach_[shortest_corner()] == -1 ? 0 : reach_[shortest_corner()]; }

  // The corners that stand out: by more than a ragged edge would, and by a third of the longest at least. Reaches that
  // differ by two pixels or less are all alike.
  int pattern() const {
    if (longest() - shortest() <= 2) return shortest() > 2 ? every_corner : 0;
    const int noise = std::max(1, std::min({shape_.of_width(30), shape_.of_rows(15), percent_part(stroke_.width, 30)}));
    int pattern = 0;
    for (const StrokeCorner corner : {top_left, bottom_left, top_right, bottom_right})
      if (reach_[corner] > noise && reach_[corner] >= percent_part(longest(), 35)) pattern |= at(corner);
    return pattern;
  }

  // A thick row some way below the top: the glyph is a "t".
  bool has_crossbar() const {
    const Polyline& ink = original_.row_ink().fine;
    const int fullest = sb_argmax_first(ink.height, 0, prof_last_le(ink, shape_.rows() / 2));
    const int row = ink.position[fullest], length = ink.height[fullest];
    if (!between(row, shape_.of_rows(10), shape_.of_rows(40))) return false;
    // A bar is clearly longer than the stem is wide, and not too short for the letter's height.
    if (length < 1 || shape_.rows() / length > 5 || 7 * length <= 9 * stroke_.width) return false;

    // Near the top it may be a serif, which is likelier when there is one at the foot too.
    const bool foot = reach_[bottom_left] > 0, reaches_right = reach_[top_right] > 1;
    if (row >= shape_.of_rows(foot ? 20 : 15)) return true;
    return reaches_right && (row >= shape_.of_rows(14) || (!foot && row > shape_.of_rows(10)));
  }

  Mark unless_crossed() const { return has_crossbar() ? rejected : Mark(MARK_NONE); }

  Mark plain_stroke() const {
    return std::ranges::count_if(reach_, [](int reach) { return reach >= 2; }) > 1 ? MARK_NONE : MARK_SANS;
  }

  Mark flag_only() const {
    if (stroke_.hook == Hook::bottom) return rejected;
    if (longest() <= 2) return plain_stroke();
    constexpr int min_level_slope = -14;  // in degrees; a steeper flag says nothing of serifs
    return top_slope_ < min_level_slope ? MARK_NONE : MARK_SANS;
  }

  Mark left_foot_only() const {
    return longest() <= stroke_.width / 2 || last_direction(shape_.right().fine) < 0 ? Mark(MARK_SANS) : rejected;
  }

  Mark left_side_only() const {
    if (reach_[top_left] > 2 * reach_[bottom_left]) return flag_only();
    if (longest_corner() == bottom_left && !reaches_alike(reach_[top_left], reach_[bottom_left]) &&
        reach_[bottom_right] < 0)
      return left_foot_only();
    return reach_[top_right] < 0 && reach_[bottom_right] < 0 ? rejected : Mark(MARK_NONE);
  }

  // An italic "l" is entered at the top left and left at the bottom right.
  Mark entry_and_tail() const {
    if (reach_[top_left] > 2 * reach_[bottom_right]) return flag_only();
    if (std::max(reach_[top_left], reach_[bottom_right]) > shape_.of_rows(25)) return rejected;
    return form_if_sheared();
  }

  Mark tail_only() const {
    if (has_crossbar()) return rejected;
    constexpr int max_square_heel = 400;  // in 256ths of a pixel, from the lower left corner to the ink
    const bool rounded_heel = poly_diag_cross(shape_.left().fine, 0, 0) > max_square_heel;
    if (percent_of(shape_.width(), shape_.rows()) < 45 && rounded_heel) return MARK_NONE;
    if (reach_[top_left] > 2 * reach_[bottom_right]) return flag_only();
    const bool italic_tail = stroke_.hook == Hook::bottom && sheared() && longest() <= shape_.of_width(60);
    // Any other long tail is the base of an "L".
    return italic_tail || longest() <= stroke_.width ? entry_and_tail() : rejected;
  }

  Mark full_foot() const { return serif_if(reach_[bottom_left] >= 3 && reach_[bottom_right] >= 3); }

  Mark head_and_tail() const {
    if (longest_corner() == bottom_right && sheared() && longest() <= shape_.of_width(60) && !has_crossbar())
      return MARK_FORM;
    if (longest_corner() == bottom_left || longest_corner() == bottom_right) return unless_crossed();
    const int entry = reach_[top_left], opposite = reach_[top_right], tail = reach_[bottom_right];
    if ((entry - opposite >= 2 && 2 * opposite <= entry) || reaches_alike(entry, tail)) return unless_crossed();
    return 3 * entry > tail || opposite - tail >= 2 ? rejected : Mark(MARK_NONE);
  }

  Mark head_and_foot() const {
    if (shortest_corner() == top_right &&
        2 * shortest() < std::min({reach_[top_left], reach_[bottom_left], reach_[bottom_right]}))
      return full_foot();
    return longest() > 2 ? MARK_SERIF : form_if_sheared();
  }

  const LetterShapeContext& original_;
  const LetterShapeContext& shape_;
  Stroke stroke_;
  std::array<int, 4> reach_{};
  int top_slope_ = 0;
};

// The gap between flag and stem of a "1" is open from below. It is not where the second stroke is on the right.
bool flag_hangs_at_left(const LetterShapeContext& original, const LetterShapeContext& upright, int stem_left) {
  const GlyphPoint end = glyph_gap_walk(upright.glyph.bitmap, {upright.of_rows(60), stem_left - 1}, Heading::up);
  return percent_of(end.row, upright.rows()) <= original.row_runs().position[2];
}

Verdict judge_stroke(const LetterShapeContext& original, const LetterShapeContext& upright, const Stroke& stroke,
                     int slant) {
  const auto stem_left = stem_left_column(upright, stroke);
  if (!stem_left || (stroke.hook == Hook::top && !flag_hangs_at_left(original, upright, *stem_left))) return rejected;
  const StrokeEnds ends(original, upright, stroke, *stem_left);
  const auto mark = ends.mark();
  if (!mark) return rejected;
  return ShapeReading{slant, *mark, ends.measure()};
}

}  // namespace

Verdict shape_1Il(const LetterShapeContext& shape) {
  const auto stroke = find_stroke(shape);
  if (!stroke) return rejected;
  const auto [top, bottom] = stroke->rows;
  const int slant = -angle_between(top, shape.left().values[top], bottom, shape.left().values[bottom]);
  if (!between(slant, -10, 25)) return rejected;
  if (slant <= 3 || only_seems_to_lean(shape)) return judge_stroke(shape, shape, *stroke, 0);

  const auto upright = made_upright(shape, slant);
  if (!upright) return rejected;
  const int halvings = upright->glyph.bitmap.scale_shift - shape.glyph.bitmap.scale_shift;
  return judge_stroke(shape, *upright, stroke_in(*upright, *stroke, halvings), slant);
}

}  // namespace zelk::style
