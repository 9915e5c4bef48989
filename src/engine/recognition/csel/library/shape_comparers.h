// Ways of comparing a segment with all lanes of a block or of boxes, in portable and in vector instructions.
//
// A squared difference is (a - b)^2 = a^2 + b^2 - 2ab. A block brings its squares along, so that only the products are
// left to be summed. Most of the processor's time on a page once went into plain differences.
#pragma once

#include <algorithm>

#include "engine/recognition/csel/library/shape_block.h"
#include "host/base/x86_vectors.h"

namespace zelk::csel {

// Works lane by lane in plain integers. Both overloads return distances that include the handicap,
// which is the form the search in the prototype set relies on.
struct PortableComparer {
  static ShapeBlock::Comparison compare(const ShapeProbe& segment, const ShapeBlock& block, int limit) {
    const ShapeVector& shape = segment.shape;
    ShapeBlock::Comparison found{};
    for (int lane = 0; lane < ShapeBlock::lanes; ++lane) {
      // The square of this is divided by 4 and rounded down, so a gap of 3 counts as 2. The vector
      // forms shift right by two bits to the same effect.
      const int aspect_gap = shape.aspect_class - block.aspect_classes_[lane];
      int products = 0;
#pragma GCC unroll 40
      for (int feature = 0; feature < feature_count; ++feature)
        products += shape.levels[feature] * block.level(lane, feature);
      // The offset holds the handicap and the block's squares. For levels 7 and 4, 49 + 16 - 2 *
      // 28 leaves 9, the square of 3.
      add(found, lane, block.offsets_[lane] + segment.square - 2 * products + aspect_gap * aspect_gap / 4, limit);
    }
    return found;
  }

  static ShapeBlock::Comparison compare(const ShapeProbe& segment, const ShapeBoxes& boxes, int limit) {
    const auto& [lowest, highest, handicaps] = boxes;
    // Zero inside the box, otherwise the squared distance to the nearer side: for a box from 3 to
    // 6, a level of 9 gives 9 and a level of 1 gives 4.
    const auto squared_gap = [](int own, int low, int high) {
      const int gap = std::max({low - own, own - high, 0});
      return gap * gap;
    };
    const ShapeVector& shape = segment.shape;
    ShapeBlock::Comparison found{};
    for (int lane = 0; lane < ShapeBlock::lanes; ++lane) {
      int sum = squared_gap(shape.aspect_class, lowest.aspect_classes_[lane], highest.aspect_classes_[lane]) / 4;
#pragma GCC unroll 40
      for (int feature = 0; feature < feature_count; ++feature)
        sum += squared_gap(shape.levels[feature], lowest.level(lane, feature), highest.level(lane, feature));
      add(found, lane, handicaps[lane] + sum, limit);
    }
    return found;
  }

 private:
  // The limit itself is not near; the comparison is strict in the vector forms too.
  static void add(ShapeBlock::Comparison& found, int lane, int distance, int limit) {
    found.distances[lane] = static_cast<std::int16_t>(distance);
    found.near_lanes |= unsigned{distance < limit} << lane;
  }
};

#if ZELK_X86_VECTORS
// Takes a quad of levels of eight lanes in each step, as bytes.
struct Avx2Comparer {
  // Needs 32-byte alignment. The block's aligned words come first and fill whole multiples of 64
  // bytes, which also puts the aspect classes, offsets and handicaps on suitable addresses. A
  // member added between them could break this.
  ZELK_AVX2 static __m256i load(const void* lanes) { return _mm256_load_si256(static_cast<const __m256i*>(lanes)); }

  // An odd quad sits in the high half bytes and is shifted down. The shift works on 16 bits, so
  // bits of the upper byte slip into the lower one until the mask removes them.
  ZELK_AVX2 static __m256i levels(const ShapeBlock& block, int half, int quad) {
    const __m256i words = load(block.words_[quad / 2] + half * ShapeBlock::lanes / 2);
    return _mm256_srli_epi16(words, quad % 2 * ShapeBlock::level_bits) & _mm256_set1_epi8(highest_level);
  }

  // Repeats the segment's quad for each of the eight lanes, matching the byte order of the block's
  // words.
  ZELK_AVX2 static __m256i own_levels(const ShapeProbe& segment, int quad) {
    return _mm256_set1_epi32(static_cast<int>(segment.level_quads[quad]));
  }

  // Each sums pairs of products, or of squared gaps.
  ZELK_AVX2 static __m256i sum_pairs(const ShapeProbe& segment, const ShapeBlock& block, int half, int quad) {
    // This instruction takes one operand as unsigned and the other as signed bytes, which is
    // harmless for levels up to 15. A pair sums to at most 450, and ten quads to 4500, well within
    // 16 bits.
    return _mm256_maddubs_epi16(levels(block, half, quad), own_levels(segment, quad));
  }
  ZELK_AVX2 static __m256i sum_pairs(const ShapeProbe& segment, const ShapeBoxes& boxes, int half, int quad) {
    const __m256i own = own_levels(segment, quad);
    // Saturating subtraction yields zero instead of a negative number. As lowest never exceeds
    // highest, at most one side is nonzero and OR joins them.
    const __m256i gaps = _mm256_subs_epu8(levels(boxes.lowest, half, quad), own) |
                         _mm256_subs_epu8(own, levels(boxes.highest, half, quad));
    return _mm256_maddubs_epi16(gaps, gaps);
  }

  template <class Shapes>
  ZELK_AVX2 static __m256i sum_levels(const ShapeProbe& segment, const Shapes& shapes) {
    __m256i halves[2];
    for (int half = 0; half < 2; ++half) {
      __m256i sums = _mm256_setzero_si256();
#pragma GCC unroll 10
      for (int quad = 0; quad < ShapeProbe::quad_count; ++quad)
        sums = _mm256_add_epi16(sums, sum_pairs(segment, shapes, half, quad));
      // Adds the two 16-bit sums of each lane into one 32-bit sum, at most 9000, so packing it
      // back to 16 bits loses nothing.
      halves[half] = _mm256_madd_epi16(sums, _mm256_set1_epi16(1));
    }
    // Packing works within 128-bit halves and leaves lanes 0-3, 8-11, 4-7, 12-15; swapping the
    // middle two quarters restores the order.
    constexpr int in_order = 0b11'01'10'00;
    return _mm256_permute4x64_epi64(_mm256_packs_epi32(halves[0], halves[1]), in_order);
  }

  // Given the same block as both bounds, this measures the plain difference. The subtraction is
  // unsigned, so aspect classes must not be negative.
  ZELK_AVX2 static __m256i aspect_distances(const ShapeProbe& segment, const ShapeBlock& lowest,
                                            const ShapeBlock& highest) {
    const __m256i aspect = _mm256_set1_epi16(segment.shape.aspect_class);
    const __m256i gap = _mm256_subs_epu16(load(lowest.aspect_classes_), aspect) |
                        _mm256_subs_epu16(aspect, load(highest.aspect_classes_));
    return _mm256_srli_epi16(_mm256_mullo_epi16(gap, gap), 2);
  }

  // From the summed products, or squared gaps, of the levels.
  ZELK_AVX2 static __m256i distances(const ShapeProbe& segment, const ShapeBlock& block, __m256i products) {
    const __m256i squares =
        _mm256_add_epi16(load(block.offsets_.data()), _mm256_set1_epi16(static_cast<short>(segment.square)));
    return _mm256_add_epi16(aspect_distances(segment, block, block),
                            _mm256_sub_epi16(squares, _mm256_add_epi16(products, products)));
  }
  ZELK_AVX2 static __m256i distances(const ShapeProbe& segment, const ShapeBoxes& boxes, __m256i squared_gaps) {
    return _mm256_add_epi16(_mm256_add_epi16(aspect_distances(segment, boxes.lowest, boxes.highest), squared_gaps),
                            load(boxes.handicaps.data()));
  }

  ZELK_AVX2 static ShapeBlock::Comparison comparison(__m256i distances, int limit) {
    // All ones in each lane below the limit, zero elsewhere.
    const __m256i near = _mm256_cmpgt_epi16(_mm256_set1_epi16(static_cast<short>(limit)), distances);
    ShapeBlock::Comparison found;
    // The result's array has no promised 32-byte alignment, hence the unaligned store.
    _mm256_storeu_si256(reinterpret_cast<__m256i*>(found.distances.data()), distances);
    // Narrows the sixteen masks to bytes in lane order, then takes one bit from each.
    found.near_lanes =
        _mm_movemask_epi8(_mm_packs_epi16(_mm256_castsi256_si128(near), _mm256_extracti128_si256(near, 1)));
    return found;
  }

  // The type of the shapes picks the overloads of `sum_pairs` and `distances`, so blocks and boxes
  // share this path.
  template <class Shapes>
  ZELK_AVX2 static ShapeBlock::Comparison compare(const ShapeProbe& segment, const Shapes& shapes, int limit) {
    return comparison(distances(segment, shapes, sum_levels(segment, shapes)), limit);
  }
};

// The same for all lanes at once, with an instruction that multiplies and sums whole quads.
struct Avx512Comparer {
  // Loads a whole row of sixteen lanes, which needs the 64-byte alignment of the words.
  ZELK_AVX512_VNNI static __m512i levels(const ShapeBlock& block, int quad) {
    return _mm512_srli_epi16(_mm512_load_si512(block.words_[quad / 2]), quad % 2 * ShapeBlock::level_bits) &
           _mm512_set1_epi8(highest_level);
  }

  ZELK_AVX512_VNNI static __m512i own_levels(const ShapeProbe& segment, int quad) {
    return _mm512_set1_epi32(static_cast<int>(segment.level_quads[quad]));
  }

  ZELK_AVX512_VNNI static __m512i add_quad(__m512i sums, const ShapeProbe& segment, const ShapeBlock& block, int quad) {
    // Adds the four byte products of each lane straight into its 32-bit sum, so no widening step
    // is needed.
    return _mm512_dpbusd_epi32(sums, levels(block, quad), own_levels(segment, quad));
  }
  ZELK_AVX512_VNNI static __m512i add_quad(__m512i sums, const ShapeProbe& segment, const ShapeBoxes& boxes, int quad) {
    const __m512i own = own_levels(segment, quad);
    const __m512i gaps =
        _mm512_subs_epu8(levels(boxes.lowest, quad), own) | _mm512_subs_epu8(own, levels(boxes.highest, quad));
    return _mm512_dpbusd_epi32(sums, gaps, gaps);
  }

  template <class Shapes>
  ZELK_AVX512_VNNI static ShapeBlock::Comparison compare(const ShapeProbe& segment, const Shapes& shapes, int limit) {
    // Two sums, as every addition waits for the one before.
    __m512i sums = _mm512_setzero_si512();
    __m512i more = _mm512_setzero_si512();
#pragma GCC unroll 5
    // Even quads go to one sum and odd quads to the other, so the number of quads must be even.
    for (int quad = 0; quad < ShapeProbe::quad_count; quad += 2) {
      sums = add_quad(sums, segment, shapes, quad);
      more = add_quad(more, segment, shapes, quad + 1);
    }
    sums = _mm512_add_epi32(sums, more);
    // GCC 12 warns of the plain form of this instruction.
    const __m256i level_sums = _mm512_maskz_cvtepi32_epi16(0xFFFF, sums);
    // The narrowing kept the lanes in order, so no reordering is needed before the shared last
    // steps.
    return Avx2Comparer::comparison(Avx2Comparer::distances(segment, shapes, level_sums), limit);
  }
};
#endif

}  // namespace zelk::csel
