#include "engine/recognition/csel/library/shape_block.h"

#include <algorithm>
#include <cstring>

#include "host/base/vectorised.h"
#include "host/base/x86_vectors.h"

namespace zelk::csel {
namespace {

constexpr int level_bits = 4;

// The low halves of a word's two bytes hold its first two levels, and the high halves the other two.
constexpr int level_shifts[] = {0, 8, level_bits, 8 + level_bits};

ZELK_VECTORISED void pair_levels(const std::int16_t* levels, std::uint32_t* __restrict pairs) {
  for (int pair = 0; pair < feature_count / 2; ++pair) {
    std::uint32_t words;
    std::memcpy(&words, levels + 2 * pair, sizeof words);
    const std::uint32_t bytes = (words | words >> 8) & UINT16_MAX;
    pairs[pair] = bytes | bytes << 16;
  }
}

}  // namespace

ShapeProbe::ShapeProbe(const ShapeVector& segment) : shape(segment) {
  pair_levels(segment.levels.data(), level_pairs.data());
}

inline std::int16_t ShapeBlock::level(std::size_t lane, int feature) const {
  return words_[feature / levels_per_word][lane] >> level_shifts[feature % levels_per_word] & highest_level;
}

void ShapeBlock::set(std::size_t lane, const ShapeVector& vector, int handicap) {
#pragma GCC unroll 40
  for (int feature = 0; feature < feature_count; ++feature)
    words_[feature / levels_per_word][lane] |= vector.levels[feature] << level_shifts[feature % levels_per_word];
  aspect_classes_[lane] = vector.aspect_class;
  handicaps_[lane] = static_cast<std::int16_t>(handicap);
}

ShapeVector ShapeBlock::at(std::size_t lane) const {
  ShapeVector vector{.aspect_class = aspect_classes_[lane]};
#pragma GCC unroll 40
  for (int feature = 0; feature < feature_count; ++feature) vector.levels[feature] = level(lane, feature);
  return vector;
}

template <bool as_boxes>
ShapeBlock::Comparison ShapeBlock::compare_portably(const ShapeVector& segment, const ShapeBlock& highest,
                                                    int limit) const {
  const auto gap = [](std::int16_t own, std::int16_t low, std::int16_t high) {
    return static_cast<std::int16_t>((as_boxes ? std::min(std::max(own, low), high) : low) - own);
  };
  Comparison found{};
  for (int lane = 0; lane < lanes; ++lane) {
    const std::int16_t aspect_gap = gap(segment.aspect_class, aspect_classes_[lane], highest.aspect_classes_[lane]);
    std::int16_t sum = static_cast<std::uint16_t>(aspect_gap * aspect_gap) / 4;
#pragma GCC unroll 40
    for (int feature = 0; feature < feature_count; ++feature) {
      const std::int16_t step = gap(segment.levels[feature], level(lane, feature), highest.level(lane, feature));
      sum += step * step;
    }
    found.distances[lane] = sum;
  }
  for (int lane = 0; lane < lanes; ++lane)
    found.near_lanes |= unsigned{found.distances[lane] + handicaps_[lane] < limit} << lane;
  return found;
}

#if ZELK_X86_VECTORS
// Takes two levels of every lane in each step, as bytes.
struct Avx2Comparer {
  ZELK_AVX2 static __m256i load(const void* lanes) { return _mm256_load_si256(static_cast<const __m256i*>(lanes)); }

  ZELK_AVX2 static __m256i level_pair(const ShapeBlock& block, int pair) {
    return _mm256_srli_epi16(load(block.words_[pair / 2]), pair % 2 * level_bits) & _mm256_set1_epi8(highest_level);
  }

  template <bool as_boxes>
  ZELK_AVX2 static __m256i distances(const ShapeProbe& segment, const ShapeBlock& lowest, const ShapeBlock& highest) {
    const __m256i aspect = _mm256_set1_epi16(segment.shape.aspect_class);
    const __m256i aspect_gap = _mm256_subs_epu16(load(lowest.aspect_classes_), aspect) |
                               _mm256_subs_epu16(aspect, load(highest.aspect_classes_));
    __m256i sums = _mm256_srli_epi16(_mm256_mullo_epi16(aspect_gap, aspect_gap), 2);
#pragma GCC unroll 20
    for (int pair = 0; pair < feature_count / 2; ++pair) {
      const __m256i own = _mm256_set1_epi32(static_cast<int>(segment.level_pairs[pair]));
      const __m256i low = level_pair(lowest, pair);
      const __m256i gaps = as_boxes ? _mm256_subs_epu8(low, own) | _mm256_subs_epu8(own, level_pair(highest, pair))
                                    : _mm256_abs_epi8(_mm256_sub_epi8(low, own));
      sums = _mm256_adds_epi16(sums, _mm256_maddubs_epi16(gaps, gaps));
    }
    return sums;
  }

  template <bool as_boxes>
  ZELK_AVX2 static ShapeBlock::Comparison compare(const ShapeProbe& segment, const ShapeBlock& lowest,
                                                  const ShapeBlock& highest, int limit) {
    const __m256i sums = distances<as_boxes>(segment, lowest, highest);
    const __m256i near = _mm256_cmpgt_epi16(_mm256_set1_epi16(static_cast<short>(limit)),
                                            _mm256_add_epi16(sums, load(lowest.handicaps_.data())));
    ShapeBlock::Comparison found;
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(found.distances.data()), sums);
    found.near_lanes =
        _mm_movemask_epi8(_mm_packs_epi16(_mm256_castsi256_si128(near), _mm256_extracti128_si256(near, 1)));
    return found;
  }
};
#endif

ShapeBlock::Comparison ShapeBlock::compare(const ShapeProbe& segment, int limit) const {
#if ZELK_X86_VECTORS
  if (has_avx2()) return Avx2Comparer::compare<false>(segment, *this, *this, limit);
#endif
  return compare_portably<false>(segment.shape, *this, limit);
}

ShapeBlock::Comparison ShapeBlock::compare_boxes(const ShapeProbe& segment, const ShapeBlock& highest,
                                                 int limit) const {
#if ZELK_X86_VECTORS
  if (has_avx2()) return Avx2Comparer::compare<true>(segment, *this, highest, limit);
#endif
  return compare_portably<true>(segment.shape, highest, limit);
}

}  // namespace zelk::csel
