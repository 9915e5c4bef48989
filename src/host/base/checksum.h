// Lets the reader of a data file notice damage that leaves the file well formed.
#pragma once

#include <cstdint>
#include <span>

namespace zelk {

// Two running sums, so that the order counts too.
inline std::uint32_t checksum_of(std::span<const std::uint8_t> bytes) {
  std::uint32_t sum = 1;
  std::uint32_t sum_of_sums = 0;
  for (const std::uint8_t byte : bytes) sum_of_sums += sum += byte;
  return sum_of_sums;
}

}  // namespace zelk
