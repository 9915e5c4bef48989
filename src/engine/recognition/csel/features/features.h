// What the classifier sees of a segment: its ink in 8 bands of 5 zones, its aspect and its slant.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "engine/model/characters/ravlin.h"
#include "engine/recognition/csel/segment.h"

namespace zelk::csel {

inline constexpr int band_count = 8;
inline constexpr int zone_count = 5;
inline constexpr int feature_count = band_count * zone_count;

// Row by row from the top left.
using Zoning = std::array<int, feature_count>;

constexpr int feature_at(int band, int zone) { return band * zone_count + zone; }

struct cs_segment_struct {
  int width = 0;
  int height = 0;
  ReferenceLines lines;
  Flags<SegmentFlag> flags;
  int slant_class = 0;

  // The measure that the classes' aspect ranges are in.
  int aspect_percent() const;
};

struct cs_feature_struct {
  Zoning zoning{};  // a vector of length 256, each element at most 127
  int aspect_class = 0;
  std::vector<Ravlin> candidates;  // the pre-classifier's proposals
};

struct PreparedSegment {
  cs_segment_struct segment;
  cs_feature_struct features;
};

// Tables that scale a vector to a fixed length without a square root or a division.
struct NormalisationTables {
  static constexpr int square_count = 2500;
  static constexpr int mantissa_count = 384;

  std::array<std::uint32_t, square_count> squares{};
  std::array<std::uint8_t, mantissa_count> inverse_roots{};
  std::array<std::uint8_t, mantissa_count> first_corrections{};
  std::array<std::uint8_t, mantissa_count> second_corrections{};
};

// Everything but the candidates, which cs_feature_candidates adds.
PreparedSegment cs_segment_features(const segment_struct& segment, const NormalisationTables& tables);

// 40 times the ink area of each cell; a pixel on a border is shared in proportion.
Zoning cs_zoning_features(const segment_struct& segment);
void cs_normalise_features(Zoning& counts, const NormalisationTables& tables);
// The square root of 3072 * width / height, at most 127; 55 for a square.
int cs_aspect_class(int width, int height);
// 0 to 15, rising with the lean to the right; upright is about 5.
int cs_slant_class(const Zoning& features);

// The slant measure of an upright glyph, and the width of one slant class in that measure.
inline constexpr int upright_slant = 2856;
inline constexpr int slant_class_width = 512;

}  // namespace zelk::csel
