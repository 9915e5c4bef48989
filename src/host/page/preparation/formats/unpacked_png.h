// Makes PNG files quick to read. libpng inflates them a few bytes at a time, which takes most of its time on a page
// that is largely bare paper. Inflated all at once, such a file is read several times faster.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "host/page/preparation/formats/picture_builder.h"

namespace zelk {

// A PNG file as libpng reads it, but with pixels that only have to be copied. Large, interlaced and damaged files stay
// as they are.
class UnpackedPng {
 public:
  explicit UnpackedPng(FileBytes file);

  // Then all checksums have been looked at, and those of the pixels are missing.
  bool is_unpacked() const { return pixels_ != nullptr; }

  // Takes the next bytes off the file. False when it has fewer.
  bool read(std::uint8_t* out, std::size_t count);

 private:
  void add_pixels(FileBytes pixels);

  std::unique_ptr<std::uint8_t[]> pixels_;
  std::vector<std::uint8_t> framing_;  // of the pixels
  std::vector<FileBytes> pieces_;
  std::size_t next_piece_ = 0;
};

}  // namespace zelk
