// Finds the gap that best parts the kerns within words from the spaces between them.
#pragma once

#include <optional>
#include <span>

#include "host/base/statistics.h"

namespace zelk {

// One gap, taken as the widest kern.
class GAP_STAT {
 public:
  explicit GAP_STAT(float gap) : gap_(gap) {}

  float gap() const { return gap_; }
  int get_total_count() const { return kerns_.count() + spaces_.count(); }
  float get_test_value() const { return test_value_; }  // how well it parts the two; 0 with fewer than three gaps
  float get_mean_kern() const { return static_cast<float>(kerns_.mean()); }
  float get_mean_space() const { return static_cast<float>(spaces_.mean()); }
  float get_space_sd() const { return static_cast<float>(spaces_.sd()); }

  // Carry the statistics over from the next narrower and the next wider gap; null where there is none.
  void forward(const GAP_STAT* previous);
  void backward(const GAP_STAT* next);
  float compute_test_value();

 private:
  STAT_1D kerns_;
  STAT_1D spaces_;
  float gap_;
  float test_value_ = 0;
};

// Of equally good gaps the widest; nothing without gaps.
std::optional<GAP_STAT> find_threshold(std::span<const float> gaps);

}  // namespace zelk
