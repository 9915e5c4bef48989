// Matching two bitmaps: the inner loop of adaptive classification.

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>

#include "engine/recognition/classify/amm/bitmap.h"
#include "host/base/x86_vectors.h"

namespace zelk {
namespace {

using Word = MM_DATA::Word;
using Column = MM_DATA::Column;

// What a run of wrong pixels within one byte costs when the row above is wrong there too.
constexpr int run_costs[] = {0, 0, 4, 9, 16, 32, 64, 128, 255};

// For each byte, what its runs of set bits cost.
constexpr std::array<std::uint8_t, 256> run_weights = [] {
  std::array<std::uint8_t, 256> weights{};
  for (unsigned byte = 0; byte < weights.size(); ++byte) {
    for (unsigned rest = byte; rest != 0; rest >>= std::countr_one(rest) + 1) {
      weights[byte] += static_cast<std::uint8_t>(run_costs[std::countr_one(rest)]);
    }
  }
  return weights;
}();

// std::popcount is a library call where the instruction cannot be assumed.
constexpr int count_bits(Word word) {
  word -= word >> 1 & 0x55555555;
  word = (word & 0x33333333) + (word >> 2 & 0x33333333);
  return static_cast<int>(((word + (word >> 4)) & 0x0f0f0f0f) * 0x01010101 >> 24);
}

int run_weight(Word word) {
  return run_weights[word & 0xff] + run_weights[word >> 8 & 0xff] + run_weights[word >> 16 & 0xff] +
         run_weights[word >> 24];
}

// Rows from `top` up to `bottom`, and `reach` words on either side of the middle one.
struct Domain {
  int top;
  int bottom;
  int reach;

  Domain operator|(const Domain& other) const {
    return {std::min(top, other.top), std::max(bottom, other.bottom), std::max(reach, other.reach)};
  }
};

Domain domain_of(const MM_DATA& bitmap, int shift = 0) {
  const int top = -(bitmap.height() / 2 + shift);
  return {top, top + bitmap.height(), bitmap.stride() / 2};
}

// Which bits of two words count as wrong.
enum class Mismatch { both_set, only_first_set, different };

// Columns of words are taken from the middle outwards: that is where a bad match shows first.
constexpr int next_column(int x) { return x < 0 ? -x : -x - 1; }

template <Mismatch kind>
int score_portably(const MM_DATA& first, const MM_DATA& second, int shift, const Domain& domain, int budget) {
  int score = 0;
  for (int x = 0; std::abs(x) <= domain.reach && score <= budget; x = next_column(x)) {
    const Column a = first.column(x);
    const Column b = second.column(x, shift);
    Word above = 0;
    for (int y = domain.top; y < domain.bottom && score <= budget; ++y) {
      const Word here = kind == Mismatch::different ? a[y] ^ b[y] : a[y] & (kind == Mismatch::both_set ? b[y] : ~b[y]);
      score += count_bits(here) + run_weight(here & above);
      above = here;
    }
  }
  return score;
}

#if ZELK_X86_VECTORS
constexpr int rows_at_once = 8;

// One instruction looks up every byte of a register in such a table; an index with its highest bit set gives 0.
using NibbleTable = std::array<std::uint8_t, 16>;
constexpr int no_entry = 0x80;

constexpr NibbleTable nibble_table(auto entry) {
  NibbleTable table{};
  for (unsigned nibble = 0; nibble < table.size(); ++nibble) table[nibble] = static_cast<std::uint8_t>(entry(nibble));
  return table;
}

constexpr NibbleTable bit_counts = nibble_table([](unsigned nibble) { return count_bits(nibble); });
constexpr NibbleTable nibble_weights = nibble_table([](unsigned nibble) { return run_weights[nibble]; });

// A run across the middle of a byte costs more than its two parts, whose lengths together index the surcharge.
constexpr NibbleTable low_part_lengths = nibble_table([](unsigned nibble) {
  const int length = std::countl_one(static_cast<std::uint8_t>(nibble << 4));
  return length > 0 ? length - 1 : no_entry;
});
constexpr NibbleTable high_part_lengths =
    nibble_table([](unsigned nibble) { return nibble & 1 ? 4 * (std::countr_one(nibble) - 1) : no_entry; });
constexpr NibbleTable surcharges = nibble_table([](unsigned lengths) {
  const unsigned low = lengths % 4 + 1;
  const unsigned high = lengths / 4 + 1;
  return run_costs[low + high] - run_costs[low] - run_costs[high];
});

ZELK_AVX2 inline __m256i look_up(const NibbleTable& table, __m256i indices) {
  const __m128i entries = _mm_loadu_si128(reinterpret_cast<const __m128i*>(table.data()));
  return _mm256_shuffle_epi8(_mm256_broadcastsi128_si256(entries), indices);
}

ZELK_AVX2 inline __m256i low_nibbles(__m256i bytes) { return bytes & _mm256_set1_epi8(0x0f); }
ZELK_AVX2 inline __m256i high_nibbles(__m256i bytes) { return low_nibbles(_mm256_srli_epi16(bytes, 4)); }

ZELK_AVX2 inline int score_of_rows(__m256i wrong, __m256i above) {
  const __m256i counts =
      _mm256_add_epi8(look_up(bit_counts, low_nibbles(wrong)), look_up(bit_counts, high_nibbles(wrong)));
  const __m256i low = low_nibbles(wrong & above);
  const __m256i high = high_nibbles(wrong & above);
  const __m256i surcharge = look_up(surcharges, look_up(low_part_lengths, low) | look_up(high_part_lengths, high));
  const __m256i weights =
      _mm256_add_epi8(_mm256_add_epi8(look_up(nibble_weights, low), look_up(nibble_weights, high)), surcharge);

  const __m256i sums = _mm256_sad_epu8(counts, __m256i{}) + _mm256_sad_epu8(weights, __m256i{});
  const __m128i halves = _mm256_castsi256_si128(sums) + _mm256_extracti128_si256(sums, 1);
  return static_cast<int>(halves[0] + halves[1]);
}

ZELK_AVX2 inline __m256i numbers_from(int first) {
  return _mm256_add_epi32(_mm256_set1_epi32(first), _mm256_setr_epi32(0, 1, 2, 3, 4, 5, 6, 7));
}

ZELK_AVX2 inline __m256i first_lanes(int count) {
  return _mm256_cmpgt_epi32(_mm256_set1_epi32(count), numbers_from(0));
}

// Lanes outside the bitmap are not read, so `words + row` may lie outside it too.
ZELK_AVX2 inline __m256i rows_from(const Column& column, int y) {
  const int row = y - column.top;
  const auto* words = reinterpret_cast<const int*>(column.words);
  const __m256i held = ~first_lanes(-row) & first_lanes(column.height - row);
  if (column.stride == 1) return _mm256_maskload_epi32(words + row, held) | ~held;
  const __m256i indices = _mm256_mullo_epi32(numbers_from(row), _mm256_set1_epi32(column.stride));
  return _mm256_mask_i32gather_epi32(_mm256_set1_epi32(-1), words, indices, held, sizeof(Word));
}

template <Mismatch kind>
ZELK_AVX2 int score_with_avx2(const MM_DATA& first, const MM_DATA& second, int shift, const Domain& domain,
                              int budget) {
  int score = 0;
  for (int x = 0; std::abs(x) <= domain.reach && score <= budget; x = next_column(x)) {
    const Column first_column = first.column(x);
    const Column second_column = second.column(x, shift);
    __m256i carried{};  // its first lane is the last row of the step before
    for (int y = domain.top; y < domain.bottom && score <= budget; y += rows_at_once) {
      const __m256i a = rows_from(first_column, y);
      const __m256i b = rows_from(second_column, y);
      const __m256i wrong = (kind == Mismatch::different ? a ^ b : a & (kind == Mismatch::both_set ? b : ~b)) &
                            first_lanes(domain.bottom - y);
      const __m256i rotated = _mm256_permutevar8x32_epi32(wrong, numbers_from(-1));
      score += score_of_rows(wrong, _mm256_blend_epi32(rotated, carried, 1));
      carried = rotated;
    }
  }
  return score;
}
#endif

template <Mismatch kind>
int score_mismatch(const MM_DATA& first, const MM_DATA& second, int shift, const Domain& domain, int budget) {
#if ZELK_X86_VECTORS
  if (has_avx2()) return score_with_avx2<kind>(first, second, shift, domain, budget);
#endif
  return score_portably<kind>(first, second, shift, domain, budget);
}

}  // namespace

int MM_DATA::match_black(int shift, const MM_DATA& sample, int budget) const {
  return score_mismatch<Mismatch::both_set>(*this, sample, shift, domain_of(*this), budget);
}

int MM_DATA::match_white(int shift, const MM_DATA& sample, int budget) const {
  return score_mismatch<Mismatch::only_first_set>(*this, sample, shift, domain_of(sample, shift), budget);
}

int MM_DATA::match_all(int shift, const MM_DATA& other, int budget) const {
  return score_mismatch<Mismatch::different>(*this, other, shift, domain_of(*this) | domain_of(other, shift), budget);
}

}  // namespace zelk
