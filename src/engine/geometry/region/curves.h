// Curves that give y as a function of x: the baselines of text lines.
#pragma once

#include <array>

#include "host/base/box.h"

namespace zelk {

// One segment of degree 1 to 3.
struct BEZIER {
  int last = 0;                   // The degree, which is also the index of the last control point in use.
  std::array<F4COORD, 4> points;  // In order of increasing x.

  // The point at parameter t, which runs from 0 to 1.
  F4COORD evaluate(double t) const;

  // The y at x. Only a cubic is solved for x (to within a pixel); lower degrees take x to run evenly with the
  // parameter, which is stored through `t` when that is given.
  double evaluate_at_x(double x, double* t = nullptr) const;
};

struct BSPLINE {
  static constexpr int max_segments = 8;

  int count = 0;
  double fit_error = 0;                       // Mean residual of the fit that produced the curve, in pixels.
  std::array<BEZIER, max_segments> segments;  // In order of increasing x.

  // Makes the curve the straight line from (0, y0) to (length, y0 + rise).
  void set_line(double length, double rise, double y0);

  // The y at any x: beyond its ends the curve goes on straight, along its end tangents.
  double evaluate(double x) const;
};

}  // namespace zelk
