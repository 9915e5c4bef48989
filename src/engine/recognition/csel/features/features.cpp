/*
 * Reduces a segment's bitmap to a small vector of whole numbers that does not depend on its size.
 * cs_segment_features leads the way: it adds up the ink per cell, evens out the counts if the ink
 * is flagged as uneven, scales them to a fixed length, and takes the slant from the result. Cell
 * borders seldom fall on pixel borders, so ink is counted in fifths of a pixel across and eighths
 * of a row down, which keeps the sums exact. Nothing is stored between calls; the scaling tables
 * come from the caller.
 */
#include "engine/recognition/csel/features/features.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <iterator>

#include "host/base/vectorised.h"

namespace zelk::csel {
namespace {

constexpr int max_feature = 127;
constexpr int word_bits = segment_struct::word_bits;

using ZoneCounts = std::array<int, zone_count>;

// The ink of a row left of a position, both in fifths of a pixel.
int ink_before(std::span<const std::uint32_t> row, unsigned position) {
  // Position 13 is pixel 2 and three fifths: with pixels 0 to 2 inked, the result is 2 * 5 + 3 =
  // 13.
  const unsigned x = position / zone_count;
  int pixels = 0;
  for (const std::uint32_t word : row.first(x / word_bits)) pixels += std::popcount(word);
  // A position at the very end of the row has no word of its own to read.
  if (x / word_bits == row.size()) return pixels * zone_count;
  // The leftmost pixel is the highest bit. The shift brings pixel x to bit 0, with those to its
  // left above it.
  const std::uint32_t through_x = row[x / word_bits] >> (word_bits - 1 - x % word_bits);
  return (pixels + std::popcount(through_x >> 1)) * zone_count + (through_x & 1) * (position % zone_count);
}

ZoneCounts cs_zoning_row(const segment_struct& segment, int y) {
  const std::span<const std::uint32_t> row = segment.row(y);
  const int start = segment.left_margin * zone_count;
  ZoneCounts counts;
  int so_far = start == 0 ? 0 : ink_before(row, start);
  for (int zone = 0; zone < zone_count; ++zone) {
    // In fifths of a pixel, a zone is exactly as wide as the segment has pixels: at width 7 the
    // borders lie at 7, 14, 21, 28 and 35.
    counts[zone] = ink_before(row, start + (zone + 1) * segment.width) - so_far;
    so_far += counts[zone];
  }
  return counts;
}

// Counts from 0 for the smallest, and reorders the values.
int cs_select_kth(std::span<int> values, std::size_t k) {
  std::ranges::nth_element(values, values.begin() + k);
  return values[k];
}

void smooth_towards_median(Zoning& counts) {
  std::vector<int> inked;
  std::ranges::copy_if(counts, std::back_inserter(inked), [](int count) { return count != 0; });
  if (inked.empty()) return;
  // Of an even number of values the two middle ones are averaged: 10, 20, 40 and 90 have the
  // median 30 and become 20, 25, 35 and 60. Empty cells stay empty.
  const int median = (cs_select_kth(inked, (inked.size() - 1) / 2) + cs_select_kth(inked, inked.size() / 2)) / 2;
  for (int& count : counts)
    if (count != 0) count = (count + median) / 2;
}

// 256 over the square root of a mantissa between a quarter and one. The tables go by its 512ths, from the 128th on.
int inverse_root(std::uint32_t mantissa, const NormalisationTables& tables) {
  // Near the top, adding the rounding half would overflow 32 bits, so those values are cut off
  // instead.
  const int rounded = static_cast<int>(mantissa >= 0xFFFF0000 ? mantissa >> 16 : (mantissa + 0x8000) >> 16);
  // A mantissa below a quarter would make the index negative; cs_normalise_features shifts its sum
  // so that this cannot happen.
  const int index = std::min((rounded + 64) >> 7, 511) - 128;
  int factor = 256 + tables.inverse_roots[index];
  if (rounded % 256 < tables.first_corrections[index])
    factor += rounded % 256 < tables.second_corrections[index] ? 2 : 1;
  return factor;
}

}  // namespace

int cs_segment_struct::aspect_percent() const { return std::min(height * 100 / std::max(width, 1), 32766); }

ZELK_VECTORISED Zoning cs_zoning_features(const segment_struct& segment) {
  Zoning counts{};
  if (segment.bitmap.empty()) return counts;
  // In eighths of a row, a band is as high as the segment has rows.
  int band = 0;
  int room_in_band = segment.height;
  for (int y = 0; y < segment.height; ++y) {
    const ZoneCounts row = cs_zoning_row(segment, y);
    for (int rest_of_row = band_count; rest_of_row > 0;) {
      // With 12 rows, row 1 gives 4 eighths to band 0 and 4 to band 1. With fewer than 8 rows, one
      // row can fill several bands.
      const int weight = std::min(rest_of_row, room_in_band);
      for (int zone = 0; zone < zone_count; ++zone) counts[feature_at(band, zone)] += weight * row[zone];
      rest_of_row -= weight;
      room_in_band -= weight;
      // The last band fills up exactly with the last eighth of the last row, so no ink is added
      // beyond it.
      if (room_in_band == 0) {
        ++band;
        room_in_band = segment.height;
      }
    }
  }
  return counts;
}

void cs_normalise_features(Zoning& counts, const NormalisationTables& tables) {
  std::uint64_t sum = 0;
  for (const std::int64_t count : counts)
    if (count != 0) sum += count < NormalisationTables::square_count ? tables.squares[count] : count * count;
  // Keeps a segment without ink from giving a zero mantissa; its features remain 0.
  sum = std::max<std::uint64_t>(sum, 1);
  // Half the bit width, rounded up, so that the sum divided by 4 to this power lies between a
  // quarter and one.
  const int root_bits = (static_cast<int>(std::bit_width(sum)) + 1) / 2;
  const std::uint64_t mantissa = root_bits <= 16 ? sum << (32 - 2 * root_bits) : sum >> (2 * root_bits - 32);
  const std::int64_t factor = inverse_root(static_cast<std::uint32_t>(mantissa), tables);
  // Forty equal counts of 100 have the sum 400000, so root_bits is 10 and the factor about 414;
  // each feature becomes 41400 >> 10 = 40.
  for (int& count : counts)
    count = static_cast<int>(std::min<std::int64_t>((count * factor) >> root_bits, max_feature));
}

int cs_aspect_class(int width, int height) {
  // Four times 3072, so that the root is twice the class and can be rounded.
  const int ratio = width * 12288 / std::max(height, 1);
  return std::min((static_cast<int>(std::sqrt(ratio)) + 1) / 2, max_feature);
}

int cs_slant_class(const Zoning& features) {
  const auto lean_of_band = [&](int band) {
    const auto at = [&](int zone) { return features[feature_at(band, zone)]; };
    // Weighs the ink by its distance from the middle zone, positive to the right.
    return 2 * (at(4) - at(0)) + at(3) - at(1);
  };
  int slant = upright_slant;
  // Opposite bands are subtracted, so a glyph that is merely off centre cancels out. Leans of 40
  // at the top and -40 at the bottom add 7 * 80 = 560, which lifts class 5 to 3416 / 512 = 6.
  for (int upper = 0, lower = band_count - 1; upper < lower; ++upper, --lower)
    slant += (lower - upper) * (lean_of_band(upper) - lean_of_band(lower));
  return std::clamp(slant / slant_class_width, 0, 15);
}

PreparedSegment cs_segment_features(const segment_struct& segment, const NormalisationTables& tables) {
  cs_feature_struct features;
  features.zoning = cs_zoning_features(segment);
  // Smoothing changes the vector's length, so it must precede the scaling. The slant must follow
  // it, since its constants suit scaled features.
  if (segment.flags.has(SegmentFlag::uneven_ink)) smooth_towards_median(features.zoning);
  cs_normalise_features(features.zoning, tables);
  features.aspect_class = cs_aspect_class(segment.width, segment.height);
  return {{segment.width, segment.height, segment.lines, segment.flags, cs_slant_class(features.zoning)}, features};
}

}  // namespace zelk::csel
