// What the PCC network sees of a character: the directions of its edges, where its ink lies, its proportions and its
// place on the line. All of it is exact arithmetic, the same on every machine.
#pragma once

#include <array>
#include <cstdint>

namespace zelk::pcc {

// One bit a pixel, the leftmost in the highest bit, 1 for ink. Bits beyond the width are ignored.
struct GlyphBitmap {
  const std::uint8_t* data = nullptr;
  int width = 0;
  int height = 0;
  int bytes_per_line = 0;
};

// In pixels. An x-height of 0 or less says that the line is not known.
struct LinePosition {
  int cap_height = 0;
  int x_height = 0;
  int baseline = 0;  // counted down from the top of the bitmap

  bool operator==(const LinePosition&) const = default;
};

inline constexpr int longest_side = 1200;

inline constexpr int edge_feature_count = 8 * 8 * 8;
inline constexpr int ink_feature_count = 16 * 16;
inline constexpr int pixel_feature_count = edge_feature_count + ink_feature_count;
inline constexpr int geometry_feature_count = 64;
inline constexpr int feature_count = pixel_feature_count + geometry_feature_count;

// Those of the pixels come first.
using Features = std::array<std::uint8_t, feature_count>;
using PixelFeatures = std::array<std::uint8_t, pixel_feature_count>;
using GeometryFeatures = std::array<std::uint8_t, geometry_feature_count>;

// Both sides of the bitmap must be from 1 to `longest_side`.
PixelFeatures extract_pixel_features(const GlyphBitmap& bitmap);
GeometryFeatures extract_geometry_features(const GlyphBitmap& bitmap, const LinePosition& line);
Features extract_features(const GlyphBitmap& bitmap, const LinePosition& line);

}  // namespace zelk::pcc
