/*
 * Finds where two straight segments cross and whether a segment touches a rectangle. The crossing
 * is first sought as if both were endless lines, then kept only if it lies within the ends of
 * both. The rectangle test rules out segments that lie clear to one side, then tries the segment's
 * ends, and last its crossings with the four sides.
 */
#include "engine/postprocess/underlines/segment_geometry.h"

#include <algorithm>
#include <cmath>

namespace zelk {
namespace {

constexpr double min_slope_difference = 0.0001;
// Keeps a point that lies exactly on an end from being rounded off it.
constexpr double rounding_slack = 1e-6;

bool is_upright(const LineSegment& segment) { return segment.x1 == segment.x2; }
// Gives 0 for an upright segment too, so crossing_x must deal with those before it compares
// slopes.
double slope_of(const LineSegment& segment) { return segment.y_at(1) - segment.y_at(0); }

bool between(double value, int a, int b) {
  return std::min(a, b) - rounding_slack <= value && value <= std::max(a, b) + rounding_slack;
}

// Two stretches, each given by its ends in any order.
bool lie_apart(int a_from, int a_to, int b_from, int b_to) {
  return std::max(a_from, a_to) < std::min(b_from, b_to) || std::max(b_from, b_to) < std::min(a_from, a_to);
}

std::optional<double> crossing_x(const LineSegment& a, const LineSegment& b) {
  if (is_upright(a) && is_upright(b)) return std::nullopt;
  if (is_upright(a)) return a.x1;
  if (is_upright(b)) return b.x1;
  const double difference = slope_of(a) - slope_of(b);
  if (std::abs(difference) < min_slope_difference) return std::nullopt;
  // For (0,0)-(10,10) and (0,10)-(10,0) the slopes are 1 and -1, so x is (10 - 0) / 2 = 5.
  return (b.y_at(0) - a.y_at(0)) / difference;
}

}  // namespace

std::optional<tagPOINT> intersect_segments(const LineSegment& a, const LineSegment& b) {
  const std::optional<double> x = crossing_x(a, b);
  if (!x || !between(*x, a.x1, a.x2) || !between(*x, b.x1, b.x2)) return std::nullopt;
  // An upright segment has no single height at x, so the other one supplies it.
  const double y = (is_upright(a) ? b : a).y_at(*x);
  // The x test does not show how far an upright segment reaches, so the height is tested too.
  if (!between(y, a.y1, a.y2) || !between(y, b.y1, b.y2)) return std::nullopt;
  return tagPOINT{static_cast<int>(std::floor(*x + 0.5)), static_cast<int>(std::floor(y + 0.5))};
}

bool segment_touches_rect(const LineSegment& segment, const tagRECT& rect) {
  const auto [left, top, right, bottom] = rect;
  if (lie_apart(segment.y1, segment.y2, top, bottom) || lie_apart(segment.x1, segment.x2, left, right)) return false;
  // A segment wholly inside crosses no side, so each end is tested as a rectangle of one point.
  return rect.contains({segment.x1, segment.y1, segment.x1, segment.y1}) ||
         rect.contains({segment.x2, segment.y2, segment.x2, segment.y2}) ||
         intersect_segments(segment, {left, top, right, top}) ||
         intersect_segments(segment, {left, top, left, bottom}) ||
         intersect_segments(segment, {left, bottom, right, bottom}) ||
         intersect_segments(segment, {right, top, right, bottom});
}

}  // namespace zelk
