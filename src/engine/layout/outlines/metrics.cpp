// The measures that need only the contour of an outline, or its runs.

#include "engine/layout/outlines/metrics.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/geometry/measure/run_iterators.h"
#include "engine/layout/outlines/tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Taken off an outline's compactness, so that letters come out negative and lines positive.
INT_THRESHOLD pparse_lininess_offset{"pparse_lininess_offset", 17};
// The slope that the sides of a box-shaped outline may have.
DOUBLE_THRESHOLD touchline_skew_tolerance{"touchline_skew_tolerance", 0.035};

// Perimeter squared over sixteen times the area, less the offset. With the offset at 17, a 10 by
// 10 square has 1600 / 1600 - 17 = -16, and a bar of 100 by 1 has 40804 / 1600 - 17 = 8.5. The
// sign of the area does not matter.
double lininess(float perimeter, int area) {
  return static_cast<double>(perimeter) * perimeter / std::abs(16.0f * static_cast<float>(area)) -
         pparse_lininess_offset;
}

// How a stretch of contour visits the top and the bottom quarter of its box.
struct QuarterVisits {
  int steps = 0;
  int entries_into_top = 0;
  int points_in_bottom = 0;
};

// Looks at steps + 1 points from `first` on, wrapping past the end of the contour; y grows
// downwards. `was_in_top` begins as true so that a start in the top quarter is no entry.
QuarterVisits visit_quarters(std::span<const I2COORD> points, const I2BOX& box, int first, int steps) {
  const int quarter = box.height() / 4;
  QuarterVisits visits{.steps = steps};
  bool was_in_top = true;
  for (int i = 0; i <= steps; ++i) {
    const int y = points[(first + i) % points.size()].y;
    const bool in_top = y <= box.top + quarter;
    visits.entries_into_top += in_top && !was_in_top;
    visits.points_in_bottom += y > box.bottom - quarter;
    was_in_top = in_top;
  }
  return visits;
}

// The distance travelled along one axis, without the turns back of a single pixel.
int monotone_travel(std::span<const I2COORD> points, std::int16_t I2COORD::*axis) {
  // From the smallest position the first move can only be forward, which suits a direction of 1.
  const auto start = std::ranges::min_element(points, {}, axis) - points.begin();
  int travel = 0;
  int direction = 1;
  int extreme = points[start].*axis;
  for (std::size_t i = 1; i <= points.size(); ++i) {
    const int position = points[(start + i) % points.size()].*axis;
    const int advance = (position - extreme) * direction;
    // The extreme stays put on a step back of one pixel, so a slow retreat still counts once it
    // reaches two.
    if (advance == 0 || advance == -1) continue;
    if (advance < 0) direction = -direction;
    travel += std::abs(advance);
    extreme = position;
  }
  // Adds a last step back that was skipped: for 0, 1, 0 the travel is 1 and the extreme stays 1,
  // which makes 2.
  return travel + extreme - points[start].*axis;
}

}  // namespace

// The perimeter of a long stroke is about twice its length, so this comes near its width: 100 by 3
// yields 600 / 206, about 2.9.
double evaluate_linewidth_metric(const POLY_BASE& outline) {
  return std::abs(2.0f * static_cast<float>(outline.two_level_area())) /
         std::trunc(static_cast<double>(outline.two_level_perimeter()));
}

double evaluate_lininess_metric(const POLY_BASE& outline) {
  return lininess(outline.two_level_perimeter(), outline.two_level_area());
}

double evaluate_lininess_metric(const CLUMP& clump) {
  return clump.evaluate_perimeter_metric() - static_cast<float>(pparse_lininess_offset);
}

double two_level_compactness(const POLY_BASE& outline, int area_limit) {
  return lininess(outline.two_level_perimeter(area_limit), outline.two_level_area(area_limit));
}

int count_outline_tree(const POLY_BASE_LIST& outlines) {
  int count = 0;
  for (const POLY_BASE& outline : outlines) count += 1 + count_outline_tree(outline.children);
  return count;
}

// Recurses through tree_has_no_flagged_outline and stops at the first piece of a rule. For a leaf,
// whose list is empty, its own flag decides.
bool subtree_has_line_outline(const POLY_BASE& node) {
  return node.flag(POLY_FLAGS::rule_piece) || !tree_has_no_flagged_outline(node.children);
}

bool tree_has_no_flagged_outline(const POLY_BASE_LIST& outlines) {
  return std::ranges::none_of(outlines, subtree_has_line_outline);
}

// The upper side of such a word climbs in and out of its letters, and the lower one runs along the bottom.
bool outline_profile_test(const POLY_STEP& outline) {
  constexpr int heights_per_ascender = 10;
  constexpr int upper_points_per_bottom_point = 15;

  const std::vector<I2COORD> points = outline.points();
  if (points.empty() || outline.box.is_empty()) return false;
  const int count = outline.count;
  int from = static_cast<int>(std::ranges::min_element(points, {}, &I2COORD::x) - points.begin());
  int to = static_cast<int>(std::ranges::max_element(points, {}, &I2COORD::x) - points.begin());
  // A contour of positive area runs the other way round, so the ends change places to keep the
  // upper side first.
  if (outline.area > 0) std::swap(from, to);

  const QuarterVisits upper = visit_quarters(points, outline.box, from, (to - from + count) % count);
  // One entry for each ten heights of width, in whole numbers: 400 by 30 needs 400 / 300 = 1, and
  // a box shorter than ten heights needs none.
  if (upper.entries_into_top < outline.box.width() / (heights_per_ascender * outline.box.height())) return false;
  if (upper.points_in_bottom < upper.steps / upper_points_per_bottom_point) return false;
  const QuarterVisits lower = visit_quarters(points, outline.box, to, count - upper.steps);
  return lower.points_in_bottom >= 3 * lower.steps / 4;
}

char16_t dot_or_char_code(const CLUMP& clump) {
  constexpr int sure_dot_size = 11;
  constexpr int max_dot_width = 19;
  constexpr int max_dot_height = 49;
  constexpr double blob_lininess = -14;

  const I2BOX& box = clump.box;
  if (box.width() <= sure_dot_size && box.height() <= sure_dot_size) return u'.';
  if (box.width() > max_dot_width || box.height() > max_dot_height) return u'X';
  // The order matters: first_outline is reached only once the list is known to have one member.
  const bool is_blob = clump.outlines.has_one_member() && evaluate_lininess_metric(clump) < blob_lininess &&
                       clump.first_outline()->children.size() < 2;
  return is_blob ? u'.' : u'X';
}

int count_row_run_changes(const POLY_BASE& outline, std::span<int> runs_per_row) {
  POLY_STEP_RUN_IT runs;
  runs.setup(outline);
  const auto runs_in = [&](int row) { return static_cast<int>(runs.scan_line(outline.box.top + row).size()); };
  int newer = runs_in(0);
  int older = newer;
  int changes = 0;
  for (int row = 0; row < outline.box.height(); ++row) {
    const int count = runs_in(row);
    if (row < std::ssize(runs_per_row)) runs_per_row[row] = count;
    // Only a count unlike the last two different ones is a change, so flicker between two adds
    // nothing. Rows of 1, 2, 1 give 1; rows of 1, 2, 3, 1 give 3.
    if (count == newer || count == older) continue;
    ++changes;
    older = std::exchange(newer, count);
  }
  return changes;
}

// A convex contour goes there and back once on each axis: 20 + 40 over 60 for a box of 10 by 20.
double contour_wiggle_ratio(const POLY_STEP& outline) {
  const std::vector<I2COORD> points = outline.points();
  if (points.empty()) return 0;
  return (monotone_travel(points, &I2COORD::x) + monotone_travel(points, &I2COORD::y)) /
         (2.0 * (outline.box.width() + outline.box.height()));
}

// A point on a corner counts for both of its sides.
BoxEdgePoints count_box_edge_points(const POLY_STEP& outline) {
  BoxEdgePoints points;
  for (const OutlineStep step : outline.steps()) {
    points.left += step.x == outline.box.left;
    points.right += step.x == outline.box.right;
    points.top += step.y == outline.box.top;
    points.bottom += step.y == outline.box.bottom;
  }
  return points;
}

bool fills_its_box(const POLY_BASE& outline) {
  constexpr double max_box_to_area_ratio = 1.2;
  return approximately_equal(outline.box.area(), std::abs(outline.area), max_box_to_area_ratio);
}

// An upright side drifts sideways in proportion to its height, so the x tolerance comes from the
// height and the y tolerance from the width. At full share and a slope of 0.035, a height of 300
// gives 10.5 + 1, cut to 11.
I2COORD skew_tolerances(const I2BOX& box, double share) {
  const auto tolerance = [&](int side) { return static_cast<int>(share * side * touchline_skew_tolerance + 1); };
  return {tolerance(box.height()), tolerance(box.width())};
}

bool is_box_frame_of_size(const POLY_STEP& outline, I2COORD tolerances, int dpi, ParseFlags flags) {
  int min_area = static_cast<int>(2 * pparse_narrow_width_inches * pparse_small_height_inches * dpi * dpi);
  // A box that is mostly ink passes at a quarter of the size. The flag below asks for four times
  // as much, so the two together roughly cancel out.
  if (std::abs(outline.two_level_area()) > outline.box.area() / 2) min_area /= 4;
  if (flags.has_any(asian_parse)) min_area *= 4;
  return outline.box.area() >= min_area && outline.check_box_shape(tolerances);
}

}  // namespace zelk
