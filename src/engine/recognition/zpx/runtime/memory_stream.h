// A ZPX stream over bytes in memory, which must outlive it.
#pragma once

#include <algorithm>
#include <string_view>

#include "engine/recognition/zpx/runtime/streams.h"

namespace zelk {

// Hands out bytes from the front of a view and shrinks it with each read, so the view itself is
// the position.
class MemoryStream : public CIoObj {
 public:
  explicit MemoryStream(ByteSpan bytes) : bytes_(bytes) {}
  explicit MemoryStream(std::string_view text)
      : bytes_(reinterpret_cast<const std::uint8_t*>(text.data()), text.size()) {}

  int getc() override {
    std::uint8_t byte = 0;
    return read(&byte, 1, 1) == 1 ? byte : -1;
  }
  std::size_t read(void* buffer, std::size_t size, std::size_t count) override {
    // Only whole items are read: with 10 bytes left and a size of 4, two items go out and 2 bytes
    // stay. The size must not be 0.
    count = std::min(count, bytes_.size() / size);
    std::copy_n(bytes_.begin(), count * size, static_cast<std::uint8_t*>(buffer));
    bytes_ = bytes_.subspan(count * size);
    return count;
  }

 private:
  ByteSpan bytes_;
};

}  // namespace zelk
