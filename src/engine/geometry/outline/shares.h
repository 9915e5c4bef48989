// Lengths as shares of other lengths.
#pragma once

#include <cmath>

#include "host/base/arithmetic.h"

namespace zelk {

inline bool exceeds_share(int part, int whole, double share) {
  return static_cast<float>(part) > dblmuldbl(whole, share);
}

// A sum of lengths divided by the square root of their number: many small outlines weigh less than they add up to.
class SharedLength {
 public:
  void add(int length) {
    sum_ += length;
    ++count_;
  }

  float value() const {
    if (count_ == 0) return 0;
    const double root = std::sqrt(count_);
    return static_cast<float>(sum_ / (count_ < whole_root_limit ? std::floor(root) : root));
  }

 private:
  static constexpr int whole_root_limit = 1024;  // The limits that callers compare with are tuned to whole roots.

  int sum_ = 0;
  int count_ = 0;
};

}  // namespace zelk
