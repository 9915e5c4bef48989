// The small-integer arithmetic of letter style detection. Its thresholds are tuned to these exact roundings.
#pragma once

#include <bit>
#include <cstdint>

namespace zelk::style {

// Halves go away from zero. `divisor` must not be 0.
constexpr int round_div(int value, int divisor) {
  const int half = divisor >> 1;
  return (value >= 0 ? value + half : value - half) / divisor;
}

// `part` as a rounded share of `whole` in so many units; 0 when `whole` is 0.
constexpr int share_of(int part, int whole, int units) {
  return whole == 0 ? 0 : static_cast<int>((std::int64_t{units} * part + whole / 2) / whole);
}
constexpr int percent_of(int part, int whole) { return share_of(part, whole, 100); }
constexpr int scale127_of(int part, int whole) { return share_of(part, whole, 127); }
constexpr int percent_of_sat(int part, int whole) {
  return whole != 0 ? percent_of(part, whole) : part < 0 ? -100 : 100;
}

// So many hundredths of `size`, by way of the nearest 128th: 15 % is 19/128.
constexpr int percent_part(int size, int percent) { return (size * ((percent * 128 + 50) / 100) + 64) >> 7; }

// The direction of a vector in whole degrees, -180..180: (1, 0) is 0, (0, 1) is 90, and (0, 0) is 0.
int angle_of(int dx, int dy);
inline int angle_between(int x1, int y1, int x2, int y2) { return angle_of(x2 - x1, y2 - y1); }

// A count of 0..65535 as 0..63: exact below 16, then four steps to each doubling.
constexpr int log_scale16(int count) {
  if (count < 16) return count;
  const int top_bit = static_cast<int>(std::bit_width(static_cast<unsigned>(count))) - 1;
  return (count >> (top_bit - 2)) + 4 * top_bit - 4;
}

// Reverse the bytes in place, and return the result.
constexpr std::uint16_t swap16(std::uint16_t& word) { return word = std::rotl(word, 8); }
constexpr std::uint32_t swap32(std::uint32_t& word) {
  return word = std::rotl(word & 0xFF00FF00u, 8) | std::rotr(word & 0x00FF00FFu, 8);
}

}  // namespace zelk::style
