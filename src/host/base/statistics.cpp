/*
 * Computes spreads, weighted line fits and trimmed means. The line fit keeps running sums instead
 * of points, so a point can be taken back by adding it with negative weight; the trimmed mean
 * keeps its values and sorts a copy on each call.
 */
#include "host/base/statistics.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// A spread of x this small beside x itself is rounding noise.
constexpr double negligible_spread = 1e-12;

}  // namespace

// Rounding can bring the difference just below zero, of which sd() would make a NaN.
double STAT_1D::variance() const { return count_ > 0 ? std::max(0.0, sum_of_squares_ / count_ - mean() * mean()) : 0; }

double STAT_1D::sd() const { return std::sqrt(variance()); }

void LINLSQ::accumulate(double x, double y, double weight, int points) {
  count_ += points;
  // Taking back the last point resets the sums to exact zeros, so no rounding residue enters the
  // next fit.
  if (count_ <= 0) return clear();
  weight_ += weight;
  x_ += weight * x;
  y_ += weight * y;
  xx_ += weight * x * x;
  xy_ += weight * x * y;
  yy_ += weight * y * y;
}

double LINLSQ::m() const {
  // For (0, 1) and (2, 5) the spread is 2 * 4 - 2 * 2 = 4 and the slope (2 * 10 - 2 * 6) / 4 = 2.
  const double spread = weight_ * xx_ - x_ * x_;
  if (count_ < 2 || spread <= negligible_spread * std::abs(weight_ * xx_)) return 0;
  return (weight_ * xy_ - x_ * y_) / spread;
}

double LINLSQ::c(double slope) const { return weight_ > 0 ? (y_ - slope * x_) / weight_ : 0; }

double LINLSQ::rms(double slope, double intercept) const {
  if (weight_ <= 0) return 0;
  // The weighted sum of (slope * x + intercept - y) squared, multiplied out into the sums.
  const double squares =
      yy_ + slope * (slope * xx_ + 2 * (intercept * x_ - xy_)) + intercept * (intercept * weight_ - 2 * y_);
  return std::sqrt(std::max(0.0, squares / weight_));
}

double CMeanf::Get(int low_percent, int low_count, int high_percent, int high_count) const {
  const int total = count();
  if (total == 0) return 0;
  int low = std::max(total * low_percent / 100, low_count);
  int high = std::max(total * high_percent / 100, high_count);
  // Four values with 3 to drop at each end go to 2 and 2, then 1 and 1, which leaves two.
  while (low + high >= total) {
    low = std::max(low - 1, 0);
    high = std::max(high - 1, 0);
  }
  std::vector<double> sorted = values_;
  std::ranges::sort(sorted);
  return std::accumulate(sorted.begin() + low, sorted.end() - high, 0.0) / (total - low - high);
}

int CMean::Get(int low_percent, int low_count, int high_percent, int high_count) const {
  return round_to_int(mean_.Get(low_percent, low_count, high_percent, high_count));
}

}  // namespace zelk
