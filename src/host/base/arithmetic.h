// Comparisons and roundings that many thresholds depend on.

#pragma once

#include <algorithm>
#include <cmath>

namespace zelk {

// The product in single precision. Thresholds such as 0.35 * 20 must come out at 7, not just below it, before they
// are truncated.
constexpr float dblmuldbl(double a, double b) { return static_cast<float>(a * b); }

// The larger of two sizes is at most `ratio` times the smaller. A negative (unset) size equals nothing, and zero only
// zero.
constexpr bool approximately_equal(double a, double b, double ratio) {
  const double smaller = std::min(a, b);
  return smaller >= 0 && static_cast<float>(std::max(a, b)) <= dblmuldbl(smaller, ratio);
}

// Halves go away from zero.
constexpr int round_to_int(double value) { return static_cast<int>(value < 0 ? value - 0.5 : value + 0.5); }

// Division by a positive number, rounded down or up also for negative values.
constexpr int floor_div(int value, int divisor) { return value / divisor - (value % divisor < 0); }
constexpr int ceil_div(int value, int divisor) { return value / divisor + (value % divisor > 0); }

}  // namespace zelk
