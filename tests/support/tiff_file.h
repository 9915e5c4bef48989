// Uncompressed grey TIFF files, written by hand so that their headers can lie.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

namespace zelk::test {

struct TiffPage {
  std::uint32_t width;
  std::uint32_t height;
  std::vector<std::uint8_t> pixels;  // 0 is black
};

std::string tiff_bytes(const std::vector<TiffPage>& pages);

}  // namespace zelk::test
