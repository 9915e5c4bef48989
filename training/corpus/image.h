// Plain images with one value per pixel, for rendering and degrading.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "host/base/box.h"

namespace zelk::training {

using Rect = tagRECT;

template <class Pixel>
struct Image {
  Image() = default;
  Image(int width, int height, Pixel fill = {})
      : width(width), height(height), pixels(static_cast<std::size_t>(width) * height, fill) {}

  Pixel* row(int y) { return pixels.data() + static_cast<std::size_t>(y) * width; }
  const Pixel* row(int y) const { return pixels.data() + static_cast<std::size_t>(y) * width; }
  Pixel& at(int x, int y) { return row(y)[x]; }
  Pixel at(int x, int y) const { return row(y)[x]; }
  bool contains(int x, int y) const { return x >= 0 && y >= 0 && x < width && y < height; }
  bool operator==(const Image&) const = default;

  int width = 0;
  int height = 0;
  std::vector<Pixel> pixels;
};

using Coverage = Image<float>;          // 0 is paper, 1 is full ink
using GreyImage = Image<std::uint8_t>;  // 0 is black, 255 is white
using Bitmap = Image<std::uint8_t>;     // 0 is paper, 1 is ink

Rect ink_bounds(const Bitmap& bitmap);
int ink_count(const Bitmap& bitmap);
Bitmap crop(const Bitmap& bitmap, const Rect& area);

// Eight pixels a byte, the leftmost in the highest bit, rows padded with zeros to 32 bits.
struct PackedBitmap {
  std::vector<std::uint8_t> bytes;
  int bytes_per_line = 0;
};
PackedBitmap pack(const Bitmap& bitmap);

// Both throw when the file cannot be written.
void write_pbm(const Bitmap& bitmap, const std::string& path);
void write_pgm(const GreyImage& image, const std::string& path);

}  // namespace zelk::training
