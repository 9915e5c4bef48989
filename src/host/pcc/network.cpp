// Over half of a layer's inputs are zero, and reading the weights is what takes the time. So the weights are kept by
// input, and only those of the other inputs are read.

#include "host/pcc/network.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>

#include "host/base/vectorised.h"
#include "host/base/x86_vectors.h"

namespace zelk::pcc {

namespace {

// Low enough that no sum over the widest layer overflows.
constexpr int highest_activation = 16383;

constexpr int terms_at_once = 4;

using Activations = std::span<const std::int16_t>;

// The inputs that count, each with one byte of its value.
struct Terms {
  static constexpr int spare = 16;  // collecting writes ahead

  // Zeros pad the terms to a multiple of `terms_at_once`.
  void finish(int found) {
    std::fill_n(inputs + found, terms_at_once, 0);
    std::fill_n(values + found, terms_at_once, 0);
    count = found;
  }

  std::uint16_t inputs[widest_layer + spare];
  std::uint8_t values[widest_layer + spare];
  int count;
};

// Both ways of collecting take the byte of each activation that starts at bit `shift`.
void collect_portably(Activations activations, int shift, Terms& terms) {
  int found = 0;
  for (int input = 0; input < std::ssize(activations); ++input) {
    const auto value = static_cast<std::uint8_t>(activations[input] >> shift);
    terms.inputs[found] = static_cast<std::uint16_t>(input);
    terms.values[found] = value;
    found += value != 0;  // a branch could not be predicted
  }
  terms.finish(found);
}

// All ways of summing set `sums` to the terms' weighted sums; each input has `blocks` blocks of weights.
void sum_portably(const WeightBlock* weights, int blocks, const Terms& terms, int* __restrict sums) {
  std::fill_n(sums, blocks * WeightBlock::size, 0);
  for (int first = 0; first < terms.count; first += terms_at_once) {
    for (int block = 0; block < blocks; ++block) {
      for (int output = 0; output < WeightBlock::size; ++output) {
        int sum = 0;
        for (int term = first; term < first + terms_at_once; ++term)
          sum +=
              static_cast<std::int16_t>(weights[terms.inputs[term] * blocks + block].of[output] * terms.values[term]);
        sums[block * WeightBlock::size + output] += sum;
      }
    }
  }
}

#if ZELK_X86_VECTORS
// One instruction sums two neighbouring products, so the weights of two terms are interleaved first. Interleaving stays
// within each half of a register, which leaves the sums of 16 outputs out of order until the end.
ZELK_AVX2 void sum_with_avx2(const WeightBlock* weights, int blocks, const Terms& terms, int* sums) {
  constexpr int parts = WeightBlock::size / 16;
  auto* ordered = reinterpret_cast<__m256i*>(sums);
  for (int block = 0; block < blocks; ++block) {
    __m256i low[parts] = {};
    __m256i high[parts] = {};
    for (int term = 0; term < terms.count; term += 2) {
      const auto row = [&](int input) { return reinterpret_cast<const __m128i*>(weights + input * blocks + block); };
      const __m128i *a = row(terms.inputs[term]), *b = row(terms.inputs[term + 1]);
      std::int16_t two_values;
      std::memcpy(&two_values, terms.values + term, sizeof two_values);
      const __m256i values = _mm256_cvtepu8_epi16(_mm_set1_epi16(two_values));
      for (int part = 0; part < parts; ++part) {
        const __m256i of_a = _mm256_cvtepi8_epi16(a[part]);
        const __m256i of_b = _mm256_cvtepi8_epi16(b[part]);
        low[part] = _mm256_add_epi32(low[part], _mm256_madd_epi16(_mm256_unpacklo_epi16(of_a, of_b), values));
        high[part] = _mm256_add_epi32(high[part], _mm256_madd_epi16(_mm256_unpackhi_epi16(of_a, of_b), values));
      }
    }
    for (int part = 0; part < parts; ++part) {
      _mm256_storeu_si256(ordered++, _mm256_permute2x128_si256(low[part], high[part], 0x20));
      _mm256_storeu_si256(ordered++, _mm256_permute2x128_si256(low[part], high[part], 0x31));
    }
  }
}

ZELK_AVX512_VNNI void collect_with_avx512(Activations activations, int shift, Terms& terms) {
  constexpr int lanes = Terms::spare;
  const __m512i lane_numbers = _mm512_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15);
  const int size = static_cast<int>(activations.size());
  int found = 0;
  for (int first = 0; first < size; first += lanes) {
    const auto present = static_cast<__mmask16>((1 << std::min(lanes, size - first)) - 1);
    const __m256i words = _mm256_srli_epi16(_mm256_maskz_loadu_epi16(present, &activations[first]), shift);
    const __m512i values = _mm512_maskz_cvtepu16_epi32(present, words);
    const __m512i inputs = _mm512_add_epi32(lane_numbers, _mm512_set1_epi32(first));
    const __mmask16 counting = _mm512_test_epi32_mask(values, _mm512_set1_epi32(UINT8_MAX));
    _mm256_storeu_epi16(terms.inputs + found,
                        _mm512_maskz_cvtepi32_epi16(present, _mm512_maskz_compress_epi32(counting, inputs)));
    _mm_storeu_epi8(terms.values + found,
                    _mm512_maskz_cvtepi32_epi8(present, _mm512_maskz_compress_epi32(counting, values)));
    found += std::popcount(counting);
  }
  terms.finish(found);
}

// One instruction sums four neighbouring products, so the weights of four terms are interleaved first. Interleaving
// stays within each quarter of a register, which leaves the sums out of order until the end. All sums of so many blocks
// have registers of their own.
template <int blocks_at_once>
ZELK_AVX512_VNNI void sum_some_blocks(const WeightBlock* weights, int blocks, const Terms& terms, int* sums) {
  constexpr int quarters = 4;
  __m512i totals[blocks_at_once][quarters] = {};
  for (int first = 0; first < terms.count; first += terms_at_once) {
    std::int32_t four_values;
    std::memcpy(&four_values, terms.values + first, sizeof four_values);
    const __m512i values = _mm512_set1_epi32(four_values);
    const auto row = [&](int term) {
      return reinterpret_cast<const __m512i*>(weights + terms.inputs[first + term] * blocks);
    };
    const __m512i *a = row(0), *b = row(1), *c = row(2), *d = row(3);
#pragma GCC unroll 3
    for (int block = 0; block < blocks_at_once; ++block) {
      const __m512i ab_low = _mm512_unpacklo_epi8(a[block], b[block]);
      const __m512i ab_high = _mm512_unpackhi_epi8(a[block], b[block]);
      const __m512i cd_low = _mm512_unpacklo_epi8(c[block], d[block]);
      const __m512i cd_high = _mm512_unpackhi_epi8(c[block], d[block]);
      __m512i* total = totals[block];
      total[0] = _mm512_dpbusd_epi32(total[0], values, _mm512_unpacklo_epi16(ab_low, cd_low));
      total[1] = _mm512_dpbusd_epi32(total[1], values, _mm512_unpackhi_epi16(ab_low, cd_low));
      total[2] = _mm512_dpbusd_epi32(total[2], values, _mm512_unpacklo_epi16(ab_high, cd_high));
      total[3] = _mm512_dpbusd_epi32(total[3], values, _mm512_unpackhi_epi16(ab_high, cd_high));
    }
  }
  auto* ordered = reinterpret_cast<__m128i*>(sums);
  for (int block = 0; block < blocks_at_once; ++block)
    for (int quarter = 0; quarter < quarters; ++quarter)
      for (const __m512i& total : totals[block])
        _mm_storeu_si128(ordered++, reinterpret_cast<const __m128i*>(&total)[quarter]);
}

ZELK_AVX512_VNNI void sum_with_vnni(const WeightBlock* weights, int blocks, const Terms& terms, int* sums) {
  constexpr int most_at_once = 3;
  int block = 0;
  for (; blocks - block >= most_at_once; block += most_at_once)
    sum_some_blocks<most_at_once>(weights + block, blocks, terms, sums + block * WeightBlock::size);
  for (; block < blocks; ++block) sum_some_blocks<1>(weights + block, blocks, terms, sums + block * WeightBlock::size);
}
#endif

void sum_one_byte(const WeightBlock* weights, int blocks, Activations activations, int shift, int* sums) {
  Terms terms;
#if ZELK_X86_VECTORS
  if (has_avx512_vnni()) {
    collect_with_avx512(activations, shift, terms);
    return sum_with_vnni(weights, blocks, terms, sums);
  }
#endif
  collect_portably(activations, shift, terms);
#if ZELK_X86_VECTORS
  if (has_avx2()) return sum_with_avx2(weights, blocks, terms, sums);
#endif
  sum_portably(weights, blocks, terms, sums);
}

bool exceeds_a_byte(Activations activations) {
  std::int16_t all = 0;
  for (const std::int16_t activation : activations) all |= activation;
  return all > UINT8_MAX;
}

}  // namespace

Network::Stage::Stage(const Layer& layer)
    : inputs(layer.inputs),
      blocks((layer.outputs + WeightBlock::size - 1) / WeightBlock::size),
      scales(layer.scales),
      biases(layer.biases),
      weights(inputs * blocks) {
  for (int block = 0; block < blocks; ++block) {
    const int first = block * WeightBlock::size;
    const int count = std::min(WeightBlock::size, layer.outputs - first);
    const std::int8_t* column = layer.weights.data() + first * inputs;
    for (int input = 0; input < layer.inputs; ++input, ++column) {
      WeightBlock gathered;
      for (int output = 0; output < count; ++output) gathered.of[output] = column[output * layer.inputs];
      weights[input * blocks + block] = gathered;
    }
  }
}

void Network::Stage::sum(int first, Activations activations, int* sums) const {
  const WeightBlock* const first_weights = weights.data() + first * blocks;
  sum_one_byte(first_weights, blocks, activations, 0, sums);
  if (!exceeds_a_byte(activations)) return;
  alignas(WeightBlock) int high_sums[widest_layer];
  sum_one_byte(first_weights, blocks, activations, 8, high_sums);
  const int outputs = blocks * WeightBlock::size;
  for (int output = 0; output < outputs; ++output) sums[output] += high_sums[output] << 8;
}

ZELK_VECTORISED void Network::Stage::finish(const int* sums, int lowest, std::int16_t* outputs) const {
  for (int output = 0; output < std::ssize(scales); ++output) {
    const std::int64_t value = (std::int64_t{sums[output]} * scales[output] >> scale_bits) + biases[output];
    outputs[output] = static_cast<std::int16_t>(std::clamp<std::int64_t>(value, lowest, highest_activation));
  }
}

Network::Network(std::span<const Layer> layers) : stages_(layers.begin(), layers.end()) {}

Network::PixelSums Network::sum_pixels(const PixelFeatures& features) const {
  std::int16_t activations[pixel_feature_count];
  std::ranges::copy(features, activations);
  PixelSums sums(stages_.front().blocks * WeightBlock::size);
  stages_.front().sum(0, activations, sums.data());
  return sums;
}

void Network::run(const PixelSums& pixel_sums, const GeometryFeatures& geometry, std::span<std::int16_t> logits) const {
  alignas(WeightBlock) int sums[widest_layer];
  std::int16_t activations[widest_layer];
  std::ranges::copy(geometry, activations);
  for (const Stage& stage : stages_) {
    const bool is_first = &stage == &stages_.front();
    const bool is_last = &stage == &stages_.back();
    stage.sum(is_first ? pixel_feature_count : 0, {activations, is_first ? geometry.size() : stage.inputs}, sums);
    if (is_first) {
      // The compiler would not vectorise a std::ranges::transform of two ranges.
      for (std::size_t output = 0; output < pixel_sums.size(); ++output) sums[output] += pixel_sums[output];
    }
    stage.finish(sums, is_last ? -highest_activation : 0, activations);
  }
  std::copy_n(activations, logits.size(), logits.begin());
}

}  // namespace zelk::pcc
