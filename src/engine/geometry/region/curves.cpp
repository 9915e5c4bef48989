// Evaluating Bezier segments, and the splines that are made of them.

#include "engine/geometry/region/curves.h"

#include <cmath>

namespace zelk {
namespace {

constexpr int max_newton_steps = 10;
constexpr double x_tolerance = 1.0;

BEZIER derivative(const BEZIER& curve) {
  BEZIER result;
  result.last = curve.last - 1;
  const auto degree = static_cast<float>(curve.last);
  for (int i = 0; i < curve.last; ++i) {
    const F4COORD from = curve.points[i];
    const F4COORD to = curve.points[i + 1];
    result.points[i] = F4COORD(degree * (to.x - from.x), degree * (to.y - from.y));
  }
  return result;
}

// Newton's method on the squared distance between the curve's point and the point of equal y on the column x.
double refine_parameter(const BEZIER& cubic, double x, double t) {
  const BEZIER velocity = derivative(cubic);
  const BEZIER acceleration = derivative(velocity);
  F4COORD point = cubic.evaluate(t);
  for (int step = 0; step < max_newton_steps && std::abs(point.x - x) > x_tolerance; ++step) {
    const F4COORD v = velocity.evaluate(t);
    const float miss = point.x - static_cast<float>(x);
    const float denominator = v.x * v.x + v.y * v.y + miss * acceleration.evaluate(t).x;
    if (denominator == 0) break;
    t -= miss * v.x / denominator;
    point = cubic.evaluate(t);
  }
  return t;
}

// A chord without width is taken as level, so that a curve that was never fitted still gives a finite answer.
double along_chord(F4COORD anchor, F4COORD other, double x) {
  if (other.x == anchor.x) return anchor.y;
  return (x - anchor.x) * (other.y - anchor.y) / (other.x - anchor.x) + anchor.y;
}

}  // namespace

F4COORD BEZIER::evaluate(double t) const {
  const double s = 1 - t;
  std::array<double, 4> weights{};
  if (last == 1) weights = {s, t};
  if (last == 2) weights = {s * s, 2 * t * s, t * t};
  if (last == 3) weights = {s * s * s, 3 * t * s * s, 3 * t * t * s, t * t * t};

  double x = 0;
  double y = 0;
  for (int i = 0; i <= last; ++i) {
    x += weights[i] * points[i].x;
    y += weights[i] * points[i].y;
  }
  return F4COORD(static_cast<float>(x), static_cast<float>(y));
}

double BEZIER::evaluate_at_x(double x, double* t) const {
  const double span = points[last].x - points[0].x;
  double parameter = span == 0 ? 0 : (x - points[0].x) / span;
  if (last == 3) parameter = refine_parameter(*this, x, parameter);
  if (t) *t = parameter;
  return evaluate(parameter).y;
}

void BSPLINE::set_line(double length, double rise, double y0) {
  count = 1;
  segments[0].last = 1;
  segments[0].points[0] = F4COORD(0.0f, static_cast<float>(y0));
  segments[0].points[1] = F4COORD(static_cast<float>(length), static_cast<float>(y0 + rise));
}

double BSPLINE::evaluate(double x) const {
  const BEZIER& head = segments[0];
  if (count < 1 || x <= head.points[0].x) return along_chord(head.points[0], head.points[1], x);

  const BEZIER& tail = segments[count - 1];
  if (x >= tail.points[tail.last].x) return along_chord(tail.points[tail.last], tail.points[tail.last - 1], x);

  int index = 0;
  while (index + 1 < count && x >= segments[index + 1].points[0].x) ++index;
  return segments[index].evaluate_at_x(x);
}

}  // namespace zelk
