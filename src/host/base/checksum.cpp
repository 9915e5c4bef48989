#include "host/base/checksum.h"

#include "host/base/vectorised.h"

namespace zelk {
namespace {

struct RunningSums {
  std::uint32_t sum = 1;
  std::uint32_t sum_of_sums = 0;
};

constexpr int block_size = 256;

// A byte counts in the sum of sums once for each place from its own to the end, so no byte has to wait for another.
ZELK_VECTORISED void add_block(const std::uint8_t* block, RunningSums& sums) {
  std::uint32_t plain = 0;
  std::uint32_t weighted = 0;
  for (int place = 0; place < block_size; ++place) {
    plain += block[place];
    weighted += block[place] * (block_size - place);
  }
  sums.sum_of_sums += block_size * sums.sum + weighted;
  sums.sum += plain;
}

}  // namespace

std::uint32_t checksum_of(std::span<const std::uint8_t> bytes) {
  RunningSums sums;
  for (; bytes.size() >= block_size; bytes = bytes.subspan(block_size)) add_block(bytes.data(), sums);
  for (const std::uint8_t byte : bytes) sums.sum_of_sums += sums.sum += byte;
  return sums.sum_of_sums;
}

}  // namespace zelk
