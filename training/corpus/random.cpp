/*
 * Seeds the generator and shapes its bits into the distributions that sampling needs.
 */
#include "training/corpus/random.h"

#include <algorithm>
#include <cmath>

namespace zelk::training {

Random::Random(std::uint64_t seed, std::uint64_t stream) : state_(seed) {
  // The seed is scrambled before the stream goes in; otherwise seed 1 with stream 2 would equal
  // seed 2 with stream 1.
  state_ = bits() ^ stream;
  state_ = bits();
}

float Random::log_uniform(float low, float high) { return low * std::pow(high / low, uniform()); }

float Random::normal(float deviation) {
  constexpr int mean_of_sum = 2 * 0xFFFF;
  constexpr float deviation_of_sum = 37837;
  // One draw yields four 16-bit numbers. Their sum strays at most 131070 from its mean, which is
  // 3.46 deviations.
  const std::uint64_t four = bits();
  const auto sum = static_cast<int>((four & 0xFFFF) + (four >> 16 & 0xFFFF) + (four >> 32 & 0xFFFF) + (four >> 48));
  return static_cast<float>(sum - mean_of_sum) * (deviation / deviation_of_sum);
}

void Lottery::add(double weight) {
  running_total_.push_back(weight + (running_total_.empty() ? 0 : running_total_.back()));
}

std::size_t Lottery::draw(Random& random) const {
  const double ticket = random.uniform() * running_total_.back();
  // Weights 2, 0 and 3 give totals 2, 2 and 5, so a ticket of exactly 2 draws index 2 and a zero
  // weight is never drawn. At least one positive weight must have been added.
  return std::ranges::upper_bound(running_total_, ticket) - running_total_.begin();
}

}  // namespace zelk::training
