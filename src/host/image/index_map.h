// Renumbers the pixels of an 8-bit image.
#pragma once

#include <array>
#include <span>

#include "host/image/image.h"

namespace zelk {

// The new value for each old one.
using IndexMap = std::array<std::uint8_t, 256>;

inline void map_indexes(CImage& image, const IndexMap& map) {
  for (int y = 0; y < image.height(); ++y) {
    for (std::uint8_t& index : std::span(image.row(y), image.width())) index = map[index];
  }
}

}  // namespace zelk
