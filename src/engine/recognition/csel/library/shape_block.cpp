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

ZELK_VECTORISED void spread_pairs(const std::int16_t* levels, std::uint16_t (*__restrict pairs)[ShapeProbe::lanes]) {
  for (int pair = 0; pair < ShapeProbe::pair_count; ++pair) {
    const auto bytes = static_cast<std::uint16_t>(levels[2 * pair] | levels[2 * pair + 1] << 8);
    std::fill_n(pairs[ShapeProbe::place_of(pair)], ShapeProbe::lanes, bytes);
  }
}

}  // namespace

ShapeProbe::ShapeProbe(const ShapeVector& segment) : shape(segment) {
  spread_pairs(segment.levels.data(), level_pairs);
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
// Takes two levels of every lane in each step, as bytes, or with 512 bits those of two words.
struct VectorComparer {
  ZELK_AVX2 static __m256i load(const void* lanes) { return _mm256_load_si256(static_cast<const __m256i*>(lanes)); }

  ZELK_AVX2 static __m256i levels(const ShapeBlock& block, int pair) {
    return _mm256_srli_epi16(load(block.words_[pair / 2]), pair % 2 * level_bits) & _mm256_set1_epi8(highest_level);
  }

  ZELK_AVX512_VNNI static __m512i wide_levels(const ShapeBlock& block, int step) {
    return _mm512_srli_epi16(_mm512_load_si512(block.words_[step / 2 * 2]), step % 2 * level_bits) &
           _mm512_set1_epi8(highest_level);
  }

  ZELK_AVX2 static __m256i aspect_distances(const ShapeProbe& segment, const ShapeBlock& lowest,
                                            const ShapeBlock& highest) {
    const __m256i aspect = _mm256_set1_epi16(segment.shape.aspect_class);
    const __m256i gap = _mm256_subs_epu16(load(lowest.aspect_classes_), aspect) |
                        _mm256_subs_epu16(aspect, load(highest.aspect_classes_));
    return _mm256_srli_epi16(_mm256_mullo_epi16(gap, gap), 2);
  }

  template <bool as_boxes>
  ZELK_AVX2 static __m256i level_distances(const ShapeProbe& segment, const ShapeBlock& lowest,
                                           const ShapeBlock& highest) {
    __m256i sums = _mm256_setzero_si256();
#pragma GCC unroll 20
    for (int pair = 0; pair < ShapeProbe::pair_count; ++pair) {
      const __m256i own = load(segment.level_pairs[ShapeProbe::place_of(pair)]);
      const __m256i low = levels(lowest, pair);
      const __m256i gaps = as_boxes ? _mm256_subs_epu8(low, own) | _mm256_subs_epu8(own, levels(highest, pair))
                                    : _mm256_abs_epi8(_mm256_sub_epi8(low, own));
      sums = _mm256_add_epi16(sums, _mm256_maddubs_epi16(gaps, gaps));
    }
    return sums;
  }

  template <bool as_boxes>
  ZELK_AVX512_VNNI static __m256i wide_level_distances(const ShapeProbe& segment, const ShapeBlock& lowest,
                                                       const ShapeBlock& highest) {
    __m512i sums = _mm512_setzero_si512();
#pragma GCC unroll 10
    for (int step = 0; step < ShapeProbe::pair_count / 2; ++step) {
      const __m512i own = _mm512_load_si512(segment.level_pairs[2 * step]);
      const __m512i low = wide_levels(lowest, step);
      const __m512i gaps = as_boxes ? _mm512_subs_epu8(low, own) | _mm512_subs_epu8(own, wide_levels(highest, step))
                                    : _mm512_abs_epi8(_mm512_sub_epi8(low, own));
      sums = _mm512_add_epi16(sums, _mm512_maddubs_epi16(gaps, gaps));
    }
    // GCC 12 warns of the plain forms of this instruction.
    return _mm256_add_epi16(_mm512_maskz_extracti64x4_epi64(0xF, sums, 0),
                            _mm512_maskz_extracti64x4_epi64(0xF, sums, 1));
  }

  ZELK_AVX2 static ShapeBlock::Comparison comparison(__m256i distances, const ShapeBlock& block, int limit) {
    const __m256i near = _mm256_cmpgt_epi16(_mm256_set1_epi16(static_cast<short>(limit)),
                                            _mm256_add_epi16(distances, load(block.handicaps_.data())));
    ShapeBlock::Comparison found;
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(found.distances.data()), distances);
    found.near_lanes =
        _mm_movemask_epi8(_mm_packs_epi16(_mm256_castsi256_si128(near), _mm256_extracti128_si256(near, 1)));
    return found;
  }

  template <bool as_boxes>
  ZELK_AVX2 static ShapeBlock::Comparison compare(const ShapeProbe& segment, const ShapeBlock& lowest,
                                                  const ShapeBlock& highest, int limit) {
    const __m256i distances = _mm256_add_epi16(aspect_distances(segment, lowest, highest),
                                               level_distances<as_boxes>(segment, lowest, highest));
    return comparison(distances, lowest, limit);
  }

  template <bool as_boxes>
  ZELK_AVX512_VNNI static ShapeBlock::Comparison compare_wide(const ShapeProbe& segment, const ShapeBlock& lowest,
                                                              const ShapeBlock& highest, int limit) {
    const __m256i distances = _mm256_add_epi16(aspect_distances(segment, lowest, highest),
                                               wide_level_distances<as_boxes>(segment, lowest, highest));
    return comparison(distances, lowest, limit);
  }
};
#endif

template <bool as_boxes>
ShapeBlock::Comparison ShapeBlock::compare_quickly(const ShapeProbe& segment, const ShapeBlock& highest,
                                                   int limit) const {
#if ZELK_X86_VECTORS
  if (has_avx512_vnni()) return VectorComparer::compare_wide<as_boxes>(segment, *this, highest, limit);
  if (has_avx2()) return VectorComparer::compare<as_boxes>(segment, *this, highest, limit);
#endif
  return compare_portably<as_boxes>(segment.shape, highest, limit);
}

ShapeBlock::Comparison ShapeBlock::compare(const ShapeProbe& segment, int limit) const {
  return compare_quickly<false>(segment, *this, limit);
}

ShapeBlock::Comparison ShapeBlock::compare_boxes(const ShapeProbe& segment, const ShapeBlock& highest,
                                                 int limit) const {
  return compare_quickly<true>(segment, highest, limit);
}

}  // namespace zelk::csel
