// Turns a fuzzer's bytes into decisions. Every input means something, and one that has run out answers the lowest
// value. The files in fuzz/cases rely on what is drawn in which order, so draw new things last.
#pragma once

#include <algorithm>
#include <cstdint>
#include <iterator>
#include <vector>

#include "host/base/data_file.h"

namespace zelk::fuzz {

using Bytes = std::vector<std::uint8_t>;

class Input {
 public:
  explicit Input(ByteSpan bytes) : rest_(bytes) {}

  bool empty() const { return rest_.empty(); }

  // Fewer at the end of the input.
  ByteSpan bytes(std::size_t count) {
    const ByteSpan taken = rest_.first(std::min(count, rest_.size()));
    rest_ = rest_.subspan(taken.size());
    return taken;
  }

  // Both ends are included. It takes as many bytes as the range needs.
  int between(int lowest, int highest) {
    const std::uint32_t range = highest - lowest;
    std::uint32_t value = 0;
    for (std::uint32_t left = range; left > 0; left >>= 8) value = value << 8 | (empty() ? 0 : bytes(1).front());
    return lowest + static_cast<int>(value % (range + 1));
  }
  int below(std::size_t count) { return between(0, static_cast<int>(count) - 1); }
  bool one_in(int count) { return below(count) == count - 1; }
  const auto& one_of(const auto& choices) { return choices[below(std::size(choices))]; }

 private:
  ByteSpan rest_;
};

}  // namespace zelk::fuzz
