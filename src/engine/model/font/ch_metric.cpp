// Accumulation and pooling of a font measure.

#include "engine/model/font/ch_metric.h"

#include <cmath>
#include <cstdint>
#include <cstdlib>
#include <utility>

namespace zelk {
namespace {

float standard_deviation(double sum_of_squares, double mean, int count) {
  if (count < 2) return 0;
  // For samples 2 and 4 this is (20 - 2 * 9) / 1 = 2. Rounding can push it slightly below zero,
  // which counts as no spread.
  const double variance = (sum_of_squares - count * mean * mean) / (count - 1);
  return variance > 0 ? static_cast<float>(std::sqrt(variance)) : 0;
}

}  // namespace

CH_METRIC CH_METRIC::estimate(double value) {
  CH_METRIC metric;
  metric.add(value, true);
  return metric;
}

int CH_METRIC::add(double sample, bool weak) {
  if (weak && measured()) return count;
  if (!weak && count < 0) clear();
  const int samples = std::abs(count) + 1;
  // The sign of the count marks weakness, so its size is used. A mean of 4 from two samples
  // becomes (2 * 4 + 10) / 3 = 6 after a 10.
  mean = static_cast<float>(((samples - 1) * double{mean} + sample) / samples);
  sum_of_squares += sample * sample;
  spread = standard_deviation(sum_of_squares, mean, samples);
  count = weak ? -samples : samples;
  return count;
}

CH_METRIC& CH_METRIC::operator+=(const CH_METRIC& other) {
  if (count >= 0 && !other.measured()) return *this;
  // Real samples replace weak ones whole. Past this line both sides are measured, or neither is;
  // two negative counts still give the right weighted mean.
  if (other.measured() && !measured()) return *this = other;
  const std::int64_t total = std::int64_t{count} + other.count;
  // A total beyond int leaves the metric unchanged.
  if (!std::in_range<int>(total)) return *this;
  mean = static_cast<float>((count * double{mean} + other.count * double{other.mean}) / static_cast<double>(total));
  sum_of_squares += other.sum_of_squares;
  count = static_cast<int>(total);
  spread = standard_deviation(sum_of_squares, mean, count);
  return *this;
}

}  // namespace zelk
