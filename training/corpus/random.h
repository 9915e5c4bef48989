// A small seeded generator whose sequence does not depend on the standard library.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <utility>
#include <vector>

namespace zelk::training {

class Random {
 public:
  // Streams of one seed are independent: give each sample its own, and threads cannot change the result.
  explicit Random(std::uint64_t seed, std::uint64_t stream = 0);

  std::uint64_t bits() {
    std::uint64_t z = state_ += 0x9E3779B97F4A7C15;
    z = (z ^ (z >> 30)) * 0xBF58476D1CE4E5B9;
    z = (z ^ (z >> 27)) * 0x94D049BB133111EB;
    return z ^ (z >> 31);
  }

  float uniform(float low = 0, float high = 1) {
    return low + (high - low) * static_cast<float>(bits() >> 40) * 0x1p-24f;
  }
  float log_uniform(float low, float high);
  // Bell-shaped about 0, and never beyond 3.5 deviations.
  float normal(float deviation = 1);
  bool chance(float probability) { return uniform() < probability; }
  std::size_t below(std::size_t count) { return bits() % count; }
  // Both ends are included.
  int between(int low, int high) { return low + static_cast<int>(below(high - low + 1)); }

  template <class Range>
  const auto& pick(const Range& range) {
    return range[below(std::size(range))];
  }

  template <class Range>
  void shuffle(Range& range) {
    for (std::size_t count = std::size(range); count > 1; --count) std::swap(range[count - 1], range[below(count)]);
  }

 private:
  std::uint64_t state_;
};

// Draws the indexes of the weights added to it, each in proportion to its weight.
class Lottery {
 public:
  void add(double weight);
  std::size_t draw(Random& random) const;

 private:
  std::vector<double> running_total_;
};

}  // namespace zelk::training
