// Distances, extents and moments of a chain-code outline.

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <vector>

#include "engine/geometry/outline/box_core.h"
#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/shares.h"
#include "host/base/histogram.h"

namespace zelk {
namespace {

// A longer hole counts in the width of a line.
INT_THRESHOLD polybase_child_line_perimeter{"polybase_child_line_perimeter", 100};
// Of each side that the outline of a box follows.
DOUBLE_THRESHOLD polystep_box_side_ratio{"polystep_box_side_ratio", 0.7};
DOUBLE_THRESHOLD polystep_box_edge_ratio{"polystep_box_edge_ratio", 0.95};  // of its steps that run along a side
// Of its width that lies in the row of a flat top.
DOUBLE_THRESHOLD polystep_extreme_mode_ratio{"polystep_extreme_mode_ratio", 0.2};

constexpr int min_box_thickness = 10;
constexpr int no_distance = std::numeric_limits<int>::max();

int squared_distance(const I2BOX& box, I2COORD point) {
  const I2COORD nearest(std::min(std::max(point.x, box.left), box.right),
                        std::min(std::max(point.y, box.top), box.bottom));
  return (nearest - point).squared_length();
}

// Takes the row where the most horizontal steps start, whichever way they run, and keeps it only
// if they make up a large enough share of the box width: at width 40 the default ratio of 0.2 sets
// the bar at 8 steps.
int flattest_row(const POLY_STEP& outline, int top, int bottom, int fallback) {
  if (top > bottom) return fallback;
  HISTOGRAM rows(top, bottom);
  for (const OutlineStep step : outline.steps()) {
    if (!step.vertical() && top <= step.y && step.y <= bottom) rows.add(step.y);
  }
  const int mode = rows.mode();
  return exceeds_share(rows.count(mode), outline.box.width(), polystep_extreme_mode_ratio) ? mode : fallback;
}

// Each vertical step stands for the strip of its pixel row between x = 0 and the step, signed by
// its direction, so opposite edges leave just the ink between them. Edges at 2 and 5 give an area
// of 5 - 2 = 3 and an x sum of 12.5 - 2 = 10.5, whose quotient 3.5 is the middle.
struct AreaMoments {
  void add(const POLY_STEP& outline) {
    for (const OutlineStep step : outline.steps()) {
      const double width = -step.dy() * step.x;
      area += width;
      x += width * step.x / 2;
      y += width * (step.row() + 0.5);
    }
  }

  double area = 0;
  double x = 0;
  double y = 0;
};

}  // namespace

float POLY_STEP::two_line_perimeter() const {
  SharedLength holes;
  // A hole exactly at the threshold is left out, and holes further down the tree are not visited.
  for (const POLY_STEP& hole : only<POLY_STEP>(children)) {
    if (hole.line_perimeter() > polybase_child_line_perimeter) holes.add(hole.line_perimeter());
  }
  return static_cast<float>(line_perimeter()) + holes.value();
}

// The rows passed in part are the starting extent and can only widen; its left and right are
// overwritten.
void POLY_STEP::sub_box_lrchop(int left, int right, I2BOX& part) const {
  Extent rows{part.top, part.bottom};
  for (const OutlineStep step : steps()) {
    if (left <= step.x && step.x <= right) rows.include(step.y);
  }
  part = {left, rows.low, right, rows.high};
}

void POLY_STEP::sub_box_tbchop(int top, int bottom, I2BOX& part, int left_limit, int right_limit) const {
  int left = part.left;
  int right = part.right;
  // The vertical steps on one side of a limit cancel unless the interior reaches across it.
  int across_left = 0;
  int across_right = 0;
  for (const OutlineStep step : steps()) {
    if (step.y < top || step.y > bottom) continue;
    if (step.x >= left_limit) left = std::min(left, step.x);
    if (step.x <= right_limit) right = std::max(right, step.x);
    if (step.row() < top || step.row() >= bottom) continue;
    // With left_limit at 10, edges at 12 and 15 both count and cancel, so left comes from the
    // points. Edges at 5 and 15 leave only the second in the sum, and left becomes 10.
    if (step.x > left_limit) across_left += step.dy();
    if (step.x >= right_limit) across_right += step.dy();
  }
  part = {across_left != 0 ? left_limit : left, top, across_right != 0 ? right_limit : right, bottom};
}

int POLY_STEP::min_distance2(I2COORD point, I2COORD* nearest) const {
  int least = no_distance;
  for (const OutlineStep step : steps()) {
    const int distance = (step.from() - point).squared_length();
    if (distance >= least) continue;
    least = distance;
    if (nearest) *nearest = step.from();
  }
  return least;
}

int POLY_STEP::min_approach2(const POLY_STEP& other, I2COORD* near_this, I2COORD* near_other) const {
  int least = no_distance;
  for (const OutlineStep step : steps()) {
    // The distance to the other box is a lower bound for the distance to its points, so a box no
    // nearer than the best pair spares the inner search.
    if (squared_distance(other.box, step.from()) >= least) continue;
    I2COORD nearest;
    const int distance = other.min_distance2(step.from(), &nearest);
    if (distance >= least) continue;
    least = distance;
    if (near_this) *near_this = step.from();
    if (near_other) *near_other = nearest;
  }
  return least;
}

// Shrinks top and bottom to the free rows around the point in its own column: from 0 to 100 around
// row 50, outline points at rows 30 and 70 leave 31 to 69.
void POLY_STEP::split_extent(I2COORD point, int& top, int& bottom) const {
  for (const OutlineStep step : steps()) {
    if (step.x != point.x) continue;
    if (step.y > point.y && step.y <= bottom) bottom = step.y - 1;
    if (step.y < point.y && step.y >= top) top = step.y + 1;
  }
}

bool POLY_STEP::check_box_shape(I2COORD margin, int* sides) const {
  // Area over the longer side is a mean thickness: a box 40 wide and 12 high needs an area of at
  // least 400. Returning here leaves sides unwritten.
  if (std::max(box.width(), box.height()) * min_box_thickness > std::abs(area)) return false;
  const I2BOX inner = box_core(box, margin.x, margin.y);

  int near_edge = 0;
  int along_side[4] = {};  // By the direction in which a black outline runs there.
  for (const OutlineStep step : steps()) {
    // The order must match the numeric values of EAST, NORTH, WEST and SOUTH, because the flags
    // are looked up by direction code.
    const bool in_band[4] = {step.y >= inner.bottom, step.x >= inner.right, step.y <= inner.top, step.x <= inner.left};
    near_edge += in_band[EAST] || in_band[NORTH] || in_band[WEST] || in_band[SOUTH];
    const POLY_STEP_DIR code = area > 0 ? step.code : reversed(step.code);
    along_side[code] += in_band[code];
  }
  int followed = 0;
  for (const POLY_STEP_DIR code : {EAST, NORTH, WEST, SOUTH}) {
    followed +=
        exceeds_share(along_side[code], is_vertical(code) ? box.height() : box.width(), polystep_box_side_ratio);
  }
  if (sides) *sides = followed;
  return followed == 4 && exceeds_share(near_edge, count, polystep_box_edge_ratio);
}

Extent POLY_STEP::perp_limits(I2COORD direction) const {
  int change[4];
  // The cross product is linear, so each direction shifts the position by a fixed amount and one
  // addition per step is enough.
  for (const POLY_STEP_DIR code : {EAST, NORTH, WEST, SOUTH}) change[code] = step_from_chain(code).cross(direction);
  int position = start.cross(direction);
  Extent across{.low = position, .high = position};
  for (int i = 0; i < count; ++i) across.include(position += change[chain_code(i)]);
  return across;
}

Extent POLY_STEP::perp_limits_restricted(I2COORD direction, int top, int bottom) const {
  Extent across;
  for (const OutlineStep step : steps()) {
    if (top <= step.y && step.y <= bottom) across.include(step.x * direction.y - step.y * direction.x);
  }
  return across;
}

void POLY_STEP::find_corners(I2COORD& upper_left, I2COORD& upper_right) const {
  upper_left = count > 0 ? start : I2COORD(1, -2);
  upper_right = count > 0 ? start : I2COORD(1, 2);
  for (const OutlineStep step : steps()) {
    // One column weighs as much as two rows: (12, 0) scores 24 and beats (10, 5), which scores 25.
    if (2 * step.x + step.y < 2 * upper_left.x + upper_left.y) upper_left = step.from();
    if (2 * step.x - step.y > 2 * upper_right.x - upper_right.y) upper_right = step.from();
  }
}

void POLY_STEP::parallel_projection(I2COORD direction, int offset, std::span<int> lows, std::span<int> highs) const {
  if (lows.empty()) return;
  const int last_band = static_cast<int>(lows.size()) - 1;
  for (const OutlineStep step : steps()) {
    const int along = direction.dot(step.from());
    // direction.x must not be 0. With direction (10, 0) and offset -200, a point in row 23 gives
    // (5 - 200 + 230) / 10, which is band 3. Points beyond either end gather in the first or last
    // band.
    const int band = std::clamp((direction.x / 2 + offset - step.from().cross(direction)) / direction.x, 0, last_band);
    lows[band] = std::min(lows[band], along);
    highs[band] = std::max(highs[band], along);
  }
}

int POLY_STEP::evaluate_mcyam() const { return flattest_row(*this, box.top, box.centre_y(), box.top); }

int POLY_STEP::evaluate_mcybm() const { return flattest_row(*this, box.centre_y(), box.bottom, box.bottom); }

// Averages the points of the outline, not its ink, so a ragged edge with more steps pulls harder
// than a straight one.
double POLY_STEP::evaluate_x_cog() const {
  double sum = 0;
  for (const OutlineStep step : steps()) sum += step.x;
  return count > 0 ? sum / count : start.x;
}

int POLY_STEP::sum_moments(PointMoments& sums) const {
  for (const OutlineStep step : steps()) {
    sums.sum_x += step.x;
    sums.sum_y += step.y;
    sums.sum_xx += step.x * step.x;
    sums.sum_yy += step.y * step.y;
  }
  return count;
}

F4COORD POLY_STEP::compute_centroid(bool with_children) const {
  AreaMoments moments;
  moments.add(*this);
  if (with_children) {
    for (const POLY_STEP& hole : only<POLY_STEP>(children)) moments.add(hole);
  }
  // Both sums change sign with the direction of the outline, so the quotients also hold for a hole
  // on its own; a zero area would leave nothing to divide by.
  if (moments.area == 0) return box.centre();
  return {moments.x / moments.area, moments.y / moments.area};
}

}  // namespace zelk
