// Tries every gap as the threshold, in two sweeps over the sorted gaps.

#include "engine/recognition/core/spacing/gap_statistics.h"

#include <algorithm>
#include <ranges>
#include <vector>

namespace zelk {

void GAP_STAT::forward(const GAP_STAT* previous) {
  kerns_ = previous ? previous->kerns_ : STAT_1D();
  kerns_.add(gap_);
}

void GAP_STAT::backward(const GAP_STAT* next) {
  spaces_ = next ? next->spaces_ : STAT_1D();
  if (next) spaces_.add(next->gap_);
}

float GAP_STAT::compute_test_value() {
  constexpr int min_gaps = 3;
  if (get_total_count() < min_gaps) return 0;
  const auto summed_spread = [](const STAT_1D& gaps) { return gaps.count() * std::max(1.0, gaps.sd()); };
  return test_value_ = static_cast<float>((spaces_.mean() - kerns_.mean()) * get_total_count() /
                                          (summed_spread(kerns_) + summed_spread(spaces_)));
}

std::optional<GAP_STAT> find_threshold(std::span<const float> gaps) {
  if (gaps.empty()) return std::nullopt;
  std::vector<GAP_STAT> stats(gaps.begin(), gaps.end());
  std::ranges::sort(stats, {}, &GAP_STAT::gap);

  const GAP_STAT* narrower = nullptr;
  for (GAP_STAT& stat : stats) {
    stat.forward(narrower);
    narrower = &stat;
  }
  const GAP_STAT* wider = nullptr;
  const GAP_STAT* best = &stats.back();
  for (GAP_STAT& stat : stats | std::views::reverse) {
    stat.backward(wider);
    if (stat.compute_test_value() > best->get_test_value()) best = &stat;
    wider = &stat;
  }
  return *best;
}

}  // namespace zelk
