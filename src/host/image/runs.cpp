/*
 * Finds stretches of equal pixels in 1-bit rows, 64 pixels at a time, by marking where a pixel
 * differs from its left neighbour. Row searches go through append_runs, which makes room in the
 * vector before find_runs fills it; GetRuns and RunTable first clip the range to the image.
 * Columns are walked pixel by pixel instead.
 */
#include "host/image/runs.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstring>
#include <new>

#include "host/base/vectorised.h"

namespace zelk {
namespace {

constexpr std::uint64_t all_bits = ~std::uint64_t{0};
constexpr std::uint64_t leftmost_bit = std::uint64_t{1} << 63;

// Up to 64 pixels, the leftmost in the high bit.
std::uint64_t load_pixels(const std::uint8_t* bytes, int available) {
  std::uint64_t word = 0;
  if (available >= 8) {
    std::memcpy(&word, bytes, 8);
  } else {
    std::memcpy(&word, bytes, available);
  }
  // The first byte holds the leftmost pixels, so it must end up on top.
  if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
  return word;
}

constexpr int long_stretch = 256;

bool is_long_stretch(const std::uint8_t* bytes, bool ink) {
  std::array<std::uint64_t, long_stretch / 64> words;
  std::memcpy(words.data(), bytes, sizeof words);
  return ink ? (words[0] & words[1] & words[2] & words[3]) == all_bits
             : (words[0] | words[1] | words[2] | words[3]) == 0;
}

// `runs` must have the capacity for them.
ZELK_VECTORISED void find_runs(const std::uint8_t* row, int from, int to, bool ink, std::vector<PixelRun>& runs) {
  const std::uint64_t paper = ink ? 0 : all_bits;
  const int end_byte = (to + 7) / 8;
  bool in_run = false;
  int start = 0;
  for (int x = from & ~7; x < to; x += 64) {
    std::uint64_t word = load_pixels(row + (x >> 3), end_byte - (x >> 3)) ^ paper;
    if (x < from) word &= all_bits >> (from - x);
    // Clearing the pixels from `to` on also ends a run there. The test keeps the shift below 64,
    // beyond which it is undefined.
    if (to - x < 64) word &= ~(all_bits >> (to - x));
    // A set bit marks a pixel unlike the one to its left; `in_run` stands in for the last pixel of
    // the previous word. Outside a run, 0110... gives 0101..., hence the run x + 1 to x + 3.
    std::uint64_t changes = word ^ (word >> 1 | (in_run ? leftmost_bit : 0));
    if (changes == 0) {
      while (to - x > 64 + long_stretch && is_long_stretch(row + (x >> 3) + 8, in_run == ink)) x += long_stretch;
    }
    while (changes != 0) {
      const int offset = std::countl_zero(changes);
      changes ^= leftmost_bit >> offset;
      if (in_run) runs.push_back({start, x + offset});
      start = x + offset;
      in_run = !in_run;
    }
  }
  // A run up to `to` stays open if `to` is also the end of a word.
  if (in_run) runs.push_back({start, to});
}

}  // namespace

void append_runs(const std::uint8_t* row, int from, int to, bool ink, std::vector<PixelRun>& runs) {
  if (from >= to) return;
  // Runs have gaps between them, so 5 pixels hold at most 3. Doubling the capacity avoids a
  // reallocation for every row.
  const std::size_t needed = runs.size() + (to - from + 1) / 2;
  if (needed > runs.capacity()) runs.reserve(std::max(needed, 2 * runs.capacity()));
  find_runs(row, from, to, ink, runs);
}

bool may_hold_run(const std::uint8_t* row, int width, int length) {
  constexpr std::uint8_t full = 0xFF;
  constexpr int shortest_with_full_byte = 15;
  if (length < shortest_with_full_byte) return true;
  const int bytes = width / 8;
  // Wherever it starts, a run of 40 pixels covers at least 4 whole bytes, so looking at bytes 3,
  // 7, 11 and so on cannot miss it.
  const int min_full = std::max(length / 8 - 1, 1);
  for (int i = min_full - 1; i < bytes; i += min_full) {
    if (row[i] != full) continue;
    int first = i;
    int last = i;
    while (first > 0 && row[first - 1] == full) --first;
    while (last + 1 < bytes && row[last + 1] == full) ++last;
    if (last - first + 1 >= min_full) return true;
  }
  return false;
}

std::vector<PixelRun> GetRuns(const CImage& image, int y, int from, int to) {
  std::vector<PixelRun> runs;
  if (image.contains(0, y)) append_runs(image.row(y), std::max(from, 0), std::min(to, image.width()), true, runs);
  return runs;
}

std::vector<PixelRun> GetVertRuns(const CImage& image, int x, int from, int to) {
  std::vector<PixelRun> runs;
  if (!image.contains(x, 0)) return runs;
  for (int y = std::max(from, 0); y < std::min(to, image.height()); ++y) {
    if (!bit_at(image.row(y), x)) continue;
    if (runs.empty() || runs.back().end != y) runs.push_back({y, y});
    ++runs.back().end;
  }
  return runs;
}

RunTable::RunTable(const CImage& image, const tagRECT* area, bool ink) {
  constexpr int pixels_per_run_of_text = 64;
  const tagRECT rect = image.clipped(area);
  top_ = rect.top;
  row_starts_.reserve(rect.bottom - rect.top + 1);
  row_starts_.push_back(0);
  runs_.reserve(rect.area() / pixels_per_run_of_text);
  for (int y = rect.top; y < rect.bottom; ++y) {
    append_runs(image.row(y), rect.left, rect.right, ink, runs_);
    // Checked after each row, so the excess is at most one row's runs.
    if (size() > max_runs) throw std::bad_alloc();
    row_starts_.push_back(size());
  }
}

}  // namespace zelk
