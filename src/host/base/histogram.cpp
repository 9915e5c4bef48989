/*
 * Keeps one weight counter per integer in a contiguous range and derives its statistics by walking
 * those counters. Rank queries count down through the bins, while counts, means and deviations
 * share one summing loop that takes the term as a callable. The peak search splits the bins into
 * runs of equal height and puts each local maximum through a bump test scaled to its value.
 */
#include "host/base/histogram.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstdlib>

namespace zelk {
namespace {

// Ranges come from measurements on the page; an absurd one must not exhaust memory.
constexpr std::int64_t max_bins = 1 << 20;

// The samples are sizes, so they scatter in proportion to their value. In percent of it:
constexpr int peak_half_width = 5;
constexpr int min_peak_distance = 15;

constexpr int min_peak_percent = 10;  // of all samples

}  // namespace

void HISTOGRAM::set_min_max(int lower, int upper) {
  lower_ = std::max(lower, no_mode);
  total_ = 0;
  // A range of 0 to 2,000,000 keeps only 0 to 1,048,575; an upper bound below the lower leaves no
  // bins.
  bins_.assign(std::clamp<std::int64_t>(std::int64_t{upper} - lower_ + 1, 0, max_bins), 0);
}

void HISTOGRAM::clear() {
  std::ranges::fill(bins_, 0);
  total_ = 0;
}

float HISTOGRAM::nth_item(float rank) const {
  if (total_ <= 0) return 0;
  // With 2 samples at 10 and 3 at 12, rank 2 falls to 0 after bin 10 and goes negative at 12, the
  // answer.
  int remaining = rank > 0 ? static_cast<int>(std::min<double>(rank, total_ - 1)) : 0;
  int value = lower_;
  for (int weight : bins_) {
    remaining -= weight;
    if (remaining < 0) break;
    ++value;
  }
  return static_cast<float>(value);
}

template <class Term>
double HISTOGRAM::range_sum(float low, float high, Term term) const {
  // Bounds are clamped as doubles, so a huge one never reaches the cast to int.
  const double first = std::max<double>(std::ceil(low), lower());
  const double last = std::min<double>(std::floor(high), upper());
  double sum = 0;
  for (double value = first; value <= last; ++value) sum += count(static_cast<int>(value)) * term(value);
  return sum;
}

int HISTOGRAM::range_count(float low, float high) const {
  return static_cast<int>(range_sum(low, high, [](double) { return 1.0; }));
}

float HISTOGRAM::range_mean(float low, float high) const {
  const int samples = range_count(low, high);
  if (samples <= 0) return 0;
  return static_cast<float>(range_sum(low, high, [](double value) { return value; }) / samples);
}

float HISTOGRAM::range_sd(float low, float high) const {
  const int samples = range_count(low, high);
  if (samples <= 0) return 0;
  const double centre = range_mean(low, high);
  const double squares = range_sum(low, high, [&](double value) { return (value - centre) * (value - centre); });
  return static_cast<float>(std::sqrt(std::max(0.0, squares / samples)));
}

int HISTOGRAM::mode() const {
  return empty() ? 0 : lower_ + static_cast<int>(std::ranges::max_element(bins_) - bins_.begin());
}

int HISTOGRAM::modian() const {
  if (empty()) return no_mode;
  const int middle = static_cast<int>(median());
  int best = mode();
  for (int value = best + 1; value <= upper(); ++value) {
    // The search starts from the lowest mode, and the strict comparison keeps the lower value when
    // two lie equally near.
    if (count(value) == count(best) && std::abs(value - middle) < std::abs(best - middle)) best = value;
  }
  return best;
}

bool HISTOGRAM::is_bump(int first, int last) const {
  if (count(first) == count(mode())) return false;
  const auto bins_in = [&](int percent) { return std::max(1, std::abs(first) * percent / 100); };
  for (int distance = 1; distance <= bins_in(min_peak_distance); ++distance) {
    if (std::max(count(first - distance), count(last + distance)) > count(first)) return true;
  }
  // For a peak at 40 the foot is 2, so 38 to 42 must hold at least a tenth of the samples.
  const int foot = bins_in(peak_half_width);
  return 100LL * range_count(first - foot, last + foot) < std::int64_t{min_peak_percent} * total_;
}

int HISTOGRAM::next_mode(int value) const {
  for (int first = lower_, last = 0; first <= upper(); first = last + 1) {
    const int height = count(first);
    for (last = first; last < upper() && count(last + 1) == height;) ++last;
    // A plateau from 7 to 10 answers 8.
    const int middle = first + (last - first) / 2;
    const bool is_peak = height > count(first - 1) && height > count(last + 1);
    if (is_peak && middle > value && !is_bump(first, last)) return middle;
  }
  return no_mode;
}

}  // namespace zelk
