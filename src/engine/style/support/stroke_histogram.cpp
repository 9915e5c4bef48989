// Filling a stroke histogram, its quantiles and its split into two classes.

#include "engine/style/support/stroke_histogram.h"

#include <algorithm>
#include <functional>
#include <limits>

namespace zelk::style {
namespace {

// Keeps samples as shares of their total, one share to a bin. The first batch fixes the range
// through `fhist_setup`; later batches are sorted into that same range, whatever their own
// extremes. `fhist_value_at` walks the shares to find a quantile, and `fhist_fit` uses it for the
// medians of the two classes at each cut that it tries.
constexpr int max_outliers = 10;  // at each end, counting the sample that becomes the end of the range

// The formula is (sample - low) / step + 0.5, so the cast picks the nearest centre. With 5 bins
// from 10 to 18, a sample of 13.5 gives 2.25 and goes to bin 2, whose centre is 14.
int bin_of(const StrokeHistogram& histogram, float sample) {
  if (histogram.low == histogram.high) return 0;
  const auto bins = static_cast<float>(histogram.bins);
  const float bin = (sample * (2 * bins - 2) + histogram.high - (2 * bins - 1) * histogram.low) /
                    (2 * (histogram.high - histogram.low));
  // Samples outside the range count in the end bins. The limits apply before the cast, so the
  // index stays within the bins.
  return bin > 0 ? static_cast<int>(std::min(bin, bins - 1)) : 0;
}

// The spread of the two classes about their own medians, against that about each other's.
float spread_ratio(const StrokeHistogram& histogram, int last_thin_bin, float thin_share) {
  // The median of a class lies halfway through its share: with a thin share of 0.4 these are the
  // quantiles 0.2 and 0.7.
  const float thin = fhist_value_at(histogram, thin_share / 2);
  const float thick = fhist_value_at(histogram, (thin_share + 1) / 2);
  float within = 0, across = 0;
  for (int bin = 0; bin < histogram.bins; ++bin) {
    const float to_own = histogram.centre(bin) - (bin <= last_thin_bin ? thin : thick);
    const float to_other = histogram.centre(bin) - (bin <= last_thin_bin ? thick : thin);
    within += histogram.shares[bin] * to_own * to_own;
    across += histogram.shares[bin] * to_other * to_other;
  }
  return across > 0 ? within / across : 1;
}

}  // namespace

void fhist_setup(StrokeHistogram& histogram, std::span<const float> samples) {
  // With 1000 samples and 100 bins the rank is 6, so the sixth smallest and sixth largest samples
  // become the ends.
  const int rank = std::min(static_cast<int>(samples.size()) / (2 * histogram.bins) + 1, max_outliers);
  std::array<float, max_outliers> room{};
  const std::span extremes(room.data(), rank);
  std::ranges::partial_sort_copy(samples, extremes);
  histogram.low = extremes.back();
  std::ranges::partial_sort_copy(samples, extremes, std::greater());
  histogram.high = extremes.back();
}

bool fhist_add(StrokeHistogram& histogram, std::span<const float> samples) {
  if (histogram.samples == 0) {
    if (std::ssize(samples) < histogram.bins) return false;
    histogram.shares = {};
    fhist_setup(histogram, samples);
  }
  // Shares turn back into counts so that old and new samples weigh alike. A share of 0.25 of 200
  // samples is 50; 10 more among 100 new ones make it 60 / 300 = 0.2.
  for (float& share : histogram.shares) share *= static_cast<float>(histogram.samples);
  for (const float sample : samples) ++histogram.shares[bin_of(histogram, sample)];
  histogram.samples += static_cast<int>(samples.size());
  for (float& share : histogram.shares) share /= static_cast<float>(histogram.samples);
  return true;
}

float fhist_value_at(const StrokeHistogram& histogram, float fraction) {
  // A fraction above zero can only be reached in a bin that has a share, which keeps the division
  // below from dividing by zero.
  fraction = fraction > 1 ? 0.9999f : std::max(fraction, 0.0001f);
  float sum = 0;
  for (int bin = 0; bin < histogram.bins; ++bin) {
    sum += histogram.shares[bin];
    // Goes back from the bin's upper edge by the part not needed. With low 10, step 2 and shares
    // 0.25 and 0.5, the fraction 0.5 gives 10 + 2 * (1.5 - 0.5) = 12.
    if (sum >= fraction)
      return histogram.low +
             histogram.step() * (static_cast<float>(bin) + 0.5f - (sum - fraction) / histogram.shares[bin]);
  }
  // Reached when the histogram is empty or rounding leaves the sum just short of the fraction.
  return histogram.high;
}

HistogramSplit fhist_fit(const StrokeHistogram& histogram) {
  if (histogram.low == histogram.high) return {.threshold = histogram.low};

  int best_bin = 0;
  float best = std::numeric_limits<float>::max(), worst = 0, thin_share = 0;
  // The last bin is no cut, as it would leave the thick class empty.
  for (int bin = 0; bin + 1 < histogram.bins; ++bin) {
    thin_share += histogram.shares[bin];
    const float ratio = spread_ratio(histogram, bin, thin_share);
    if (ratio < best) {
      best = ratio;
      best_bin = bin;
    }
    worst = std::max(worst, ratio);
  }
  return {.classes = best_bin == 0 ? 1 : 2,
          .threshold = histogram.centre(best_bin),
          .separation = best > 0 ? worst / best : std::numeric_limits<float>::max()};
}

}  // namespace zelk::style
