// A histogram of stroke measures whose range ignores a few outliers, and its best split into thin and thick.
#pragma once

#include <array>
#include <span>

namespace zelk::style {

struct StrokeHistogram {
  static constexpr int max_bins = 100;

  int bins = max_bins;  // at least 2
  int samples = 0;
  float low = 0;   // the centre of the first bin
  float high = 0;  // the centre of the last
  std::array<float, max_bins> shares{};

  float step() const { return (high - low) / static_cast<float>(bins - 1); }
  float centre(int bin) const { return low + step() * static_cast<float>(bin); }
};

// The first samples fix the range, and are refused (false) when they are fewer than the bins.
bool fhist_add(StrokeHistogram& histogram, std::span<const float> samples);
// Sets `low` and `high` from samples, of which there must be some.
void fhist_setup(StrokeHistogram& histogram, std::span<const float> samples);
// The value below which that fraction of the samples lies.
float fhist_value_at(const StrokeHistogram& histogram, float fraction);

struct HistogramSplit {
  int classes = 1;  // 1 when the best split cuts off the first bin only, else 2
  float threshold = 0;
  float separation = 0;  // how many times better the best split is than the worst
};
HistogramSplit fhist_fit(const StrokeHistogram& histogram);

}  // namespace zelk::style
