// Lets the reader of a data file notice damage that leaves the file well formed.
#pragma once

#include <cstdint>
#include <span>

namespace zelk {

// Two running sums, so that the order counts too.
std::uint32_t checksum_of(std::span<const std::uint8_t> bytes);

}  // namespace zelk
