// A histogram of integers: heights, gaps, pitches.

#pragma once

#include <vector>

namespace zelk {

// Both bounds are inclusive, and samples outside them are dropped. The statistics of no samples are 0.
class HISTOGRAM {
 public:
  static constexpr int no_mode = -2147483647;

  HISTOGRAM() = default;
  HISTOGRAM(int lower, int upper) { set_min_max(lower, upper); }

  // Also empties the bins.
  void set_min_max(int lower, int upper);
  int lower() const { return lower_; }
  int upper() const { return lower_ + static_cast<int>(bins_.size()) - 1; }

  void clear();
  void add(int value, int weight = 1) {
    if (!in_range(value)) return;
    bins_[value - lower_] += weight;
    total_ += weight;
  }
  int count(int value) const { return in_range(value) ? bins_[value - lower_] : 0; }
  int total_count() const { return total_; }
  bool empty() const { return total_ == 0; }

  float mean() const { return range_mean(lower(), upper()); }
  // Of the population.
  float sd() const { return range_sd(lower(), upper()); }

  // The sample at `rank` (from 0, rounded down) in ascending order.
  float nth_item(float rank) const;
  float fractile(float fraction) const { return nth_item(static_cast<float>(total_ - 1) * fraction); }
  float median() const { return fractile(0.5f); }

  // Over the samples with low <= value <= high.
  int range_count(float low, float high) const;
  float range_mean(float low, float high) const;
  float range_sd(float low, float high) const;

  // The most frequent value; the lowest of equals.
  int mode() const;
  // The most frequent value; of equals the one nearest the median. no_mode when empty.
  int modian() const;
  // The first peak above `value`, or no_mode; start from no_mode. A plateau counts once, at its middle. A bump
  // does not count: a peak with a higher one within 15 % of its value, or with less than a tenth of the samples.
  int next_mode(int value) const;

 private:
  bool in_range(int value) const { return value >= lower_ && value <= upper(); }
  bool is_bump(int first, int last) const;
  template <class Term>
  double range_sum(float low, float high, Term term) const;

  int lower_ = 0;
  int total_ = 0;
  std::vector<int> bins_;
};

}  // namespace zelk
