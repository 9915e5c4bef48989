/*
 * Counts, combines, thresholds and transposes images by working on their rows as packed bytes,
 * where a bilevel row has its leftmost pixel in the top bit and a set bit means ink. Bilevel work
 * goes by runs of set pixels or by whole words, and partial bytes at the ends are masked. The
 * white level of a page comes from a histogram of sampled rows, which is then walked up to a
 * fraction of its pixels. Thresholding takes its rows through a callback, cuts whole registers
 * first where the processor can, and leaves the rest to portable code. Combining changes its
 * target in place, while thresholding and transposing return new images.
 */
#include "host/image/image_ops.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <numeric>

#include "host/base/vectorised.h"
#include "host/base/x86_vectors.h"

namespace zelk {
namespace {

// Works on whole bytes, which suits bitwise operations at any depth. The byte count is rounded up,
// so 10 bilevel pixels take 2 bytes and the unused bits of the last are combined too.
template <typename Operation>
bool combine(CImage& target, const CImage& other, Operation operation) {
  if (target.size() != other.size() || target.bits_per_pixel() != other.bits_per_pixel()) return false;
  const int bytes = (target.width() * target.bits_per_pixel() + 7) / 8;
  for (int y = 0; y < target.height(); ++y) {
    std::transform(target.row(y), target.row(y) + bytes, other.row(y), target.row(y), operation);
  }
  return true;
}

template <typename Visit>
void for_each_run(const CImage& image, const tagRECT& area, Visit visit) {
  // Kept outside the loop so that its memory is reused from row to row.
  std::vector<PixelRun> runs;
  for (int y = area.top; y < area.bottom; ++y) {
    runs.clear();
    append_runs(image.row(y), area.left, area.right, true, runs);
    for (const PixelRun& run : runs) visit(y, run);
  }
}

// The set pixels among [from, to) of a 1-bit row, which must not be empty.
ZELK_VECTORISED int count_set_pixels(const std::uint8_t* row, int from, int to) {
  const int last = (to - 1) / 8;
  const auto count_from = [&](int byte, unsigned mask) {
    // Drops the pixels from `to` on. For 3 to 6 the first mask is 0x1F and this one leaves 0x1C,
    // three pixels. Taking the remainder of to - 1 keeps the whole byte when `to` is a multiple of
    // eight.
    if (byte == last) mask &= 0xFF00 >> ((to - 1) % 8 + 1);
    return std::popcount(row[byte] & mask);
  };
  int byte = from / 8;
  int count = count_from(byte++, 0xFF >> from % 8);
  // Stops short of the last byte, which still needs its mask. The order of bytes in the word does
  // not matter to a count.
  for (; byte + 8 <= last; byte += 8) {
    std::uint64_t pixels;
    std::memcpy(&pixels, row + byte, sizeof pixels);
    count += std::popcount(pixels);
  }
  for (; byte <= last; ++byte) count += count_from(byte, 0xFF);
  return count;
}

// Of eight pixels.
bool have_one_level(const std::uint8_t* pixels) {
  std::uint64_t all;
  std::memcpy(&all, pixels, sizeof all);
  // The product repeats the first pixel in all eight bytes, 0x2A becoming 0x2A2A2A2A2A2A2A2A,
  // without carries between them.
  return all == std::uint64_t{0x0101010101010101} * pixels[0];
}

// Whether eight bytes of each row hold no ink.
bool is_blank(const CImage& bilevel, int top, int rows, int byte) {
  std::uint64_t ink = 0;
  for (int y = top; y < top + rows; ++y) {
    std::uint64_t pixels;
    std::memcpy(&pixels, bilevel.row(y) + byte, sizeof pixels);
    ink |= pixels;
  }
  return ink == 0;
}

// Eight rows of eight pixels, the first row in the high byte.
std::uint64_t transposed_block(std::uint64_t block) {
  // Swaps bits that lie `distance` apart: first single pixels across the diagonal of each 2 by 2
  // square, then 2 by 2 squares, then 4 by 4. Row 0, column 1 is bit 62 and row 1, column 0 is bit
  // 55, hence 7; the other steps double it.
  const auto exchange = [&](int distance, std::uint64_t mask) {
    const std::uint64_t difference = (block ^ block >> distance) & mask;
    block ^= difference ^ difference << distance;
  };
  exchange(7, 0x00AA00AA00AA00AA);
  exchange(14, 0x0000CCCC0000CCCC);
  exchange(28, 0x00000000F0F0F0F0);
  return block;
}

// `dark` is room for a byte a pixel, padded with zeros to a multiple of eight.
ZELK_VECTORISED void cut_row(const std::uint8_t* in, int width, int threshold, std::uint8_t* dark, std::uint8_t* out) {
  // Multiplying by this gathers the low bits of eight bytes in the high byte, the first byte's uppermost.
  constexpr std::uint64_t gather = std::endian::native == std::endian::little ? 0x8040201008040201 : 0x0102040810204080;
  for (int x = 0; x < width; ++x) dark[x] = in[x] < threshold;
  // The last group may reach past `width`, where the zero padding leaves the spare bits of the
  // output clear: 13 pixels make two groups, the second with three zeros.
  for (const std::uint8_t* group = dark; group < dark + width; group += 8) {
    std::uint64_t flags;
    std::memcpy(&flags, group, sizeof flags);
    *out++ = static_cast<std::uint8_t>(flags * gather >> 56);
  }
}

#if ZELK_X86_VECTORS
// Cuts the pixels that fill whole registers, and returns how many they are. `threshold` is positive.
ZELK_AVX2 int cut_with_avx2(const std::uint8_t* in, int width, int threshold, std::uint8_t* out) {
  constexpr int lanes = 32;
  // A level is dark if it is at most threshold - 1. There is no unsigned byte comparison here, so
  // the test is whether the minimum with this equals the level. A threshold above 255 makes
  // everything dark.
  const __m256i lightest = _mm256_set1_epi8(static_cast<char>(std::min(threshold - 1, 255)));
  // The mask takes the first byte into its lowest bit, but a row has its leftmost pixel in the
  // highest, so each group of eight is reversed beforehand.
  const __m256i leftmost_last =  // in each byte of the mask
      _mm256_broadcastsi128_si256(_mm_setr_epi8(7, 6, 5, 4, 3, 2, 1, 0, 15, 14, 13, 12, 11, 10, 9, 8));
  int x = 0;
  for (; x + lanes <= width; x += lanes) {
    const __m256i levels = _mm256_loadu_si256(reinterpret_cast<const __m256i*>(in + x));
    const __m256i dark = _mm256_cmpeq_epi8(_mm256_min_epu8(levels, lightest), levels);
    const int bits = _mm256_movemask_epi8(_mm256_shuffle_epi8(dark, leftmost_last));
    std::memcpy(out + x / 8, &bits, sizeof bits);
  }
  return x;
}
#endif

}  // namespace

PixelCounts ImageHistogram(const CImage& image, const tagRECT* area) {
  const tagRECT rect = image.clipped(area);
  PixelCounts counts{};
  if (image.bits_per_pixel() == 1) {
    // count_set_pixels does not take an empty span.
    if (rect.is_empty()) return counts;
    for (int y = rect.top; y < rect.bottom; ++y) counts[1] += count_set_pixels(image.row(y), rect.left, rect.right);
    counts[0] = static_cast<std::uint32_t>(rect.area()) - counts[1];
  } else if (image.bits_per_pixel() == 8) {
    // Neighbours are often alike, and each count in the same place would have to wait for the one before.
    std::array<PixelCounts, 4> parts{};
    for (int y = rect.top; y < rect.bottom; ++y) {
      const std::uint8_t* pixel = image.row(y) + rect.left;
      const std::uint8_t* const end = image.row(y) + rect.right;
      for (; end - pixel >= 8; pixel += 8) {
        if (have_one_level(pixel)) {
          const std::uint8_t* const start = pixel;
          while (end - pixel >= 16 && std::memcmp(pixel + 8, start, 8) == 0) pixel += 8;
          // Counts the whole stretch at once. With 24 equal pixels left, `pixel` moves on to 16
          // and 24 are added; the loop's own step then passes the last eight.
          parts[0][*start] += static_cast<std::uint32_t>(pixel + 8 - start);
        } else {
          for (int i = 0; i < 8; ++i) ++parts[i % 4][pixel[i]];
        }
      }
      for (; pixel < end; ++pixel) ++parts[0][*pixel];
    }
    for (const PixelCounts& part : parts) std::ranges::transform(counts, part, counts.begin(), std::plus<>());
  } else if (CImage grey; grey.ConvertImageArea(image, 8, area)) {
    // The area has already been cut out by the conversion, so the grey image is counted whole. If
    // the conversion fails the counts stay zero.
    counts = ImageHistogram(grey);
  }
  return counts;
}

PixelCounts sampled_histogram(const CImage& image) {
  constexpr int row_step = 7;
  tagIMAGE rows = image.layout();
  // Rounded up so that a last partial step still gives its first row: 20 rows give 3, namely 0, 7
  // and 14. The longer line step makes the sample skip rows without copying, so it relies on the
  // pixels of `image`.
  rows.size.height = (rows.size.height + row_step - 1) / row_step;
  rows.bytes_per_line *= row_step;
  CImage sample;
  sample.Attach(rows);
  return ImageHistogram(sample);
}

int page_white(const CImage& grey) {
  // The brightest 0.2 percent of the pixels cannot raise the result by themselves.
  constexpr double all_but_glints = 0.998;
  return level_fractile(sampled_histogram(grey), all_but_glints);
}

int level_fractile(const PixelCounts& counts, double fraction) {
  // With 10 pixels at level 0 and 10 at 200, a fraction of 0.5 leaves nothing after level 0 and
  // returns 0, while 0.6 leaves 2 and goes on to 200. Without any pixels the result is 0.
  double remaining = fraction * std::accumulate(counts.begin(), counts.end(), 0.0);
  int level = 0;
  while (level < 255 && (remaining -= counts[level]) > 0) ++level;
  return level;
}

// Comparing the row with itself one byte on checks each neighbouring pair. A row of one byte or
// none counts as flat.
bool is_flat(const std::uint8_t* row, int bytes) { return std::memcmp(row, row + 1, std::max(bytes - 1, 0)) == 0; }

std::vector<int> ImageProfileH(const CImage& image) {
  std::vector<int> profile(image.width());
  for_each_run(image, image.bounds(), [&](int, const PixelRun& run) {
    for (int x = run.start; x < run.end; ++x) ++profile[x];
  });
  return profile;
}

int ink_under(const CImage& image, int y, const PixelRun& run) {
  return count_set_pixels(image.row(y), run.start, run.end);
}

bool AndImgs(CImage& target, const CImage& other) { return combine(target, other, std::bit_and<std::uint8_t>()); }
bool OrImgs(CImage& target, const CImage& other) { return combine(target, other, std::bit_or<std::uint8_t>()); }
bool XorImgs(CImage& target, const CImage& other) { return combine(target, other, std::bit_xor<std::uint8_t>()); }

CImage ImageCutThreshold(const CImage& grey, int threshold) {
  return cut_rows(grey.size(), grey.resolution(), threshold, [&](int y) { return grey.row(y); });
}

CImage cut_rows(ImageSize size, Resolution resolution, int threshold,
                const std::function<const std::uint8_t*(int y)>& row_at) {
  CImage bilevel(size, resolution, 1);
  // No level is below zero, and the vector code would wrap threshold - 1 round to 255 and turn
  // everything to ink.
  if (threshold <= 0) return bilevel;
  // Seven more bytes let the last group of eight be read whole. They stay zero, as each row leaves
  // the same number of pixels to cut_row.
  std::vector<std::uint8_t> dark(size.width + 7);
  for (int y = 0; y < size.height; ++y) {
    const std::uint8_t* row = row_at(y);
    int done = 0;
#if ZELK_X86_VECTORS
    if (has_avx2()) done = cut_with_avx2(row, size.width, threshold, bilevel.row(y));
#endif
    // `done` is a multiple of 32, so the rest starts at a whole output byte.
    cut_row(row + done, size.width - done, threshold, dark.data(), bilevel.row(y) + done / 8);
  }
  return bilevel;
}

CImage ImgConvert1to8LUT(const CImage& bilevel, std::array<std::uint8_t, 2> levels) {
  CImage grey(bilevel.size(), bilevel.resolution(), 8);
  grey.FillRect(nullptr, levels[0]);
  for_each_run(bilevel, bilevel.bounds(),
               [&](int y, const PixelRun& run) { std::fill_n(grey.row(y) + run.start, run.length(), levels[1]); });
  return grey;
}

CImage transposed(const CImage& bilevel) {
  CImage result({bilevel.height(), bilevel.width()}, {bilevel.resolution().y, bilevel.resolution().x}, 1);
  for (int top = 0; top < bilevel.height(); top += 8) {
    const int rows = std::min(8, bilevel.height() - top);
    for (int left = 0; left < bilevel.width(); left += 8) {
      // Skips 64 clear pixels at a time. The strict comparison keeps `left` inside the image, and
      // ensures that the eight bytes read belong to the row.
      if (left % 64 == 0) {
        while (left + 64 < bilevel.width() && is_blank(bilevel, top, rows, left / 8)) left += 64;
      }
      std::uint64_t block = 0;
      for (int i = 0; i < rows; ++i) block |= std::uint64_t{bilevel.row(top + i)[left / 8]} << (56 - 8 * i);
      // The result starts out clear, so an empty block needs no writing.
      if (block == 0) continue;
      block = transposed_block(block);
      // Each byte of the turned block is one source column. The pixel at x 10, y 3 lands in row
      // 10, byte 0, fourth bit from the left. Columns past the width have no row in the result.
      for (int i = 0; i < std::min(8, bilevel.width() - left); ++i) {
        result.row(left + i)[top / 8] = static_cast<std::uint8_t>(block >> (56 - 8 * i));
      }
    }
  }
  return result;
}

}  // namespace zelk
