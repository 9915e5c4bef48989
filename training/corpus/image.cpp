/*
 * Finds the ink in bitmaps, crops and packs them, and writes images as binary PBM and PGM files.
 * Both writers share write_rows, which takes the distance between rows apart from their length, so
 * that the padding pack adds never reaches a file.
 */
#include "training/corpus/image.h"

#include <algorithm>
#include <fstream>
#include <numeric>
#include <stdexcept>

namespace zelk::training {
namespace {

void write_rows(const std::string& path, const std::string& header, const std::uint8_t* rows, int count, int length,
                std::size_t stride) {
  std::ofstream file(path, std::ios::binary);
  file << header;
  for (int y = 0; y < count; ++y) file.write(reinterpret_cast<const char*>(rows + y * stride), length);
  // Written data may still sit in the buffer, so only the flush shows a full disk; a file that
  // never opened fails here too.
  if (!file.flush()) throw std::runtime_error("cannot write " + path);
}

std::string size_line(int width, int height) { return std::to_string(width) + ' ' + std::to_string(height) + '\n'; }

}  // namespace

Rect ink_bounds(const Bitmap& bitmap) {
  Rect bounds;
  for (int y = 0; y < bitmap.height; ++y) {
    const std::uint8_t* row = bitmap.row(y);
    int left = 0;
    int right = bitmap.width;
    while (left < right && !row[left]) ++left;
    while (left < right && !row[right - 1]) --right;
    // Right and bottom lie one past the last ink. Blank rows add nothing, so a blank bitmap
    // returns the initial Rect.
    if (left < right) bounds |= {left, y, right, y + 1};
  }
  return bounds;
}

int ink_count(const Bitmap& bitmap) { return std::accumulate(bitmap.pixels.begin(), bitmap.pixels.end(), 0); }

// `area` must lie within the bitmap, as nothing here clips it.
Bitmap crop(const Bitmap& bitmap, const Rect& area) {
  Bitmap part(area.width(), area.height());
  for (int y = 0; y < part.height; ++y) std::copy_n(bitmap.row(area.top + y) + area.left, part.width, part.row(y));
  return part;
}

PackedBitmap pack(const Bitmap& bitmap) {
  // Rounds up to whole groups of 32 pixels: a width of 32 takes 4 bytes, 33 takes 8.
  const int stride = (bitmap.width + 31) / 32 * 4;
  PackedBitmap packed{std::vector<std::uint8_t>(static_cast<std::size_t>(stride) * bitmap.height), stride};
  for (int y = 0; y < bitmap.height; ++y) {
    const std::uint8_t* source = bitmap.row(y);
    std::uint8_t* target = packed.bytes.data() + static_cast<std::size_t>(y) * stride;
    // Pixel 10 lands in byte 1, shifted by 5. Pixels must be 0 or 1, or they would spill into
    // their neighbours' bits.
    for (int x = 0; x < bitmap.width; ++x) target[x / 8] |= source[x] << (7 - x % 8);
  }
  return packed;
}

void write_pbm(const Bitmap& bitmap, const std::string& path) {
  const PackedBitmap packed = pack(bitmap);
  // PBM pads rows to whole bytes only, so at a width of 33 it gets 5 of the 8 packed bytes.
  write_rows(path, "P4\n" + size_line(bitmap.width, bitmap.height), packed.bytes.data(), bitmap.height,
             (bitmap.width + 7) / 8, packed.bytes_per_line);
}

void write_pgm(const GreyImage& image, const std::string& path) {
  write_rows(path, "P5\n" + size_line(image.width, image.height) + "255\n", image.pixels.data(), image.height,
             image.width, image.width);
}

}  // namespace zelk::training
