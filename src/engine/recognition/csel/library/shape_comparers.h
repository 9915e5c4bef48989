// Ways of comparing a segment with all lanes of a block, in portable and in vector instructions. Each measures how far
// it is from the nearest point of the box that a lane spans from `lowest` to `highest`; a plain block is both.
#pragma once

#include <algorithm>

#include "engine/recognition/csel/library/shape_block.h"
#include "host/base/x86_vectors.h"

namespace zelk::csel {

struct PortableComparer {
  template <bool as_boxes>
  static ShapeBlock::Comparison compare(const ShapeProbe& segment, const ShapeBlock& lowest, const ShapeBlock& highest,
                                        int limit) {
    const auto gap = [](std::int16_t own, std::int16_t low, std::int16_t high) {
      return static_cast<std::int16_t>((as_boxes ? std::min(std::max(own, low), high) : low) - own);
    };
    const ShapeVector& shape = segment.shape;
    ShapeBlock::Comparison found{};
    for (int lane = 0; lane < ShapeBlock::lanes; ++lane) {
      const std::int16_t aspect_gap =
          gap(shape.aspect_class, lowest.aspect_classes_[lane], highest.aspect_classes_[lane]);
      std::int16_t sum = static_cast<std::uint16_t>(aspect_gap * aspect_gap) / 4;
#pragma GCC unroll 40
      for (int feature = 0; feature < feature_count; ++feature) {
        const std::int16_t step = gap(shape.levels[feature], lowest.level(lane, feature), highest.level(lane, feature));
        sum += step * step;
      }
      found.distances[lane] = sum;
    }
    for (int lane = 0; lane < ShapeBlock::lanes; ++lane)
      found.near_lanes |= unsigned{found.distances[lane] + lowest.handicaps_[lane] < limit} << lane;
    return found;
  }
};

#if ZELK_X86_VECTORS
// Takes two levels of every lane in each step, as bytes.
struct Avx2Comparer {
  ZELK_AVX2 static __m256i load(const void* lanes) { return _mm256_load_si256(static_cast<const __m256i*>(lanes)); }

  ZELK_AVX2 static __m256i levels(const ShapeBlock& block, int pair) {
    return _mm256_srli_epi16(load(block.words_[pair / 2]), pair % 2 * ShapeBlock::level_bits) &
           _mm256_set1_epi8(highest_level);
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
};

// The same for the levels of two words at a time.
struct Avx512Comparer {
  ZELK_AVX512_VNNI static __m512i levels(const ShapeBlock& block, int step) {
    return _mm512_srli_epi16(_mm512_load_si512(block.words_[step / 2 * 2]), step % 2 * ShapeBlock::level_bits) &
           _mm512_set1_epi8(highest_level);
  }

  template <bool as_boxes>
  ZELK_AVX512_VNNI static __m256i level_distances(const ShapeProbe& segment, const ShapeBlock& lowest,
                                                  const ShapeBlock& highest) {
    __m512i sums = _mm512_setzero_si512();
#pragma GCC unroll 10
    for (int step = 0; step < ShapeProbe::pair_count / 2; ++step) {
      const __m512i own = _mm512_load_si512(segment.level_pairs[2 * step]);
      const __m512i low = levels(lowest, step);
      const __m512i gaps = as_boxes ? _mm512_subs_epu8(low, own) | _mm512_subs_epu8(own, levels(highest, step))
                                    : _mm512_abs_epi8(_mm512_sub_epi8(low, own));
      sums = _mm512_add_epi16(sums, _mm512_maddubs_epi16(gaps, gaps));
    }
    // GCC 12 warns of the plain forms of this instruction.
    return _mm256_add_epi16(_mm512_maskz_extracti64x4_epi64(0xF, sums, 0),
                            _mm512_maskz_extracti64x4_epi64(0xF, sums, 1));
  }

  template <bool as_boxes>
  ZELK_AVX512_VNNI static ShapeBlock::Comparison compare(const ShapeProbe& segment, const ShapeBlock& lowest,
                                                         const ShapeBlock& highest, int limit) {
    const __m256i distances = _mm256_add_epi16(Avx2Comparer::aspect_distances(segment, lowest, highest),
                                               level_distances<as_boxes>(segment, lowest, highest));
    return Avx2Comparer::comparison(distances, lowest, limit);
  }
};
#endif

}  // namespace zelk::csel
