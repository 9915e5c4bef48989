// Fills and moves of raw memory. The moves allow their buffers to overlap.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstring>

namespace zelk::style {

inline void* zero_fill(void* buffer, std::size_t bytes) { return std::memset(buffer, 0, bytes); }
inline void ones_fill(void* buffer, std::size_t bytes) { std::memset(buffer, 0xFF, bytes); }

inline bool any_nonzero(const void* buffer, std::size_t bytes) {
  const auto* first = static_cast<const unsigned char*>(buffer);
  return std::any_of(first, first + bytes, [](unsigned char byte) { return byte != 0; });
}

inline void* bytes_move(void* destination, const void* source, std::size_t bytes) {
  return std::memmove(destination, source, bytes);
}

// Moves whole 32-bit words, so both buffers must reach to the next multiple of 4.
inline void words_move(void* destination, const void* source, std::size_t bytes) {
  std::memmove(destination, source, (bytes + 3) / 4 * 4);
}

}  // namespace zelk::style
