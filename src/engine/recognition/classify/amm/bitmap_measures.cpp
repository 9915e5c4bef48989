// Shape measures of a single sample, and the bitmap's other forms: reduced, as an image, and in a file.

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <span>

#include "engine/recognition/classify/amm/bitmap.h"
#include "host/base/data_file.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

using Word = MM_DATA::Word;

// In pixels per row; a stem that leans less is upright.
FLOAT_THRESHOLD amm_stem_slant_limit{"amm_stem_slant_limit", 0.15f};

constexpr float word_centre = 15.5f;
constexpr int min_rows_for_slant = 8;
constexpr int min_rows_for_means = 12;
constexpr int word_bytes = sizeof(Word);

int ink_in(std::span<const Word> words) {
  int ink = 0;
  for (const Word word : words) ink += std::popcount(~word);
  return ink;
}

// Index 0 is the highest byte, which holds the leftmost pixels, so images and files come out the
// same whatever the machine's byte order.
std::uint8_t byte_of(Word word, int index) { return static_cast<std::uint8_t>(word >> 8 * (word_bytes - 1 - index)); }

std::vector<std::uint8_t> in_pixel_order(std::span<const Word> words) {
  std::vector<std::uint8_t> bytes;
  for (const Word word : words) {
    for (int i = 0; i < word_bytes; ++i) bytes.push_back(byte_of(word, i));
  }
  return bytes;
}

using Rows = std::vector<std::span<const Word>>;

// In pixels of the middle word, where a whole number is the centre of that pixel. The slant is
// what each row further down adds.
struct CentreLine {
  float at_top = word_centre;
  float slant = 0;
};

// Measured on the third quarter, which has neither serif nor dot.
CentreLine stem_centre(const Rows& rows) {
  const int count = static_cast<int>(rows.size());
  if (count < min_rows_for_slant) return {};
  const int span = count >= min_rows_for_means ? 3 : 1;
  const auto centre_from = [&](int first) {
    float sum = 0;
    for (int row = first; row < first + span; ++row) sum += MM_DATA::run_centre(rows[row][rows[row].size() / 2]);
    return sum / span;
  };
  // At least 1, since fewer than eight rows have already returned, so the division below is
  // defined.
  const int distance = count / 4 - 1;
  const float upper = centre_from(count / 2);
  const float lower = centre_from(count / 2 + distance);
  const float slant = (lower - upper) / distance;
  if (std::abs(slant) <= amm_stem_slant_limit) return {(upper + lower) / 2, 0};
  // Carries the line from the middle of the upper window back to row 0: of 40 rows, with 14 at row
  // 21 and 11 at row 30, the slant is -1/3 and the top 14 + 7 = 21.
  return {upper - slant * (count / 2 + span / 2), slant};
}

void measure_sides(std::span<const Word> row, float centre, StemOccupancy& stem) {
  const int right_pixels = static_cast<int>(MM_DATA::word_bits - centre);
  // A slanted line may leave the word, hence the clamp. The 64 bits allow a shift by all 32, which
  // leaves no pixel on the left.
  const auto left_mask = static_cast<Word>(~std::uint64_t{0} << std::clamp(right_pixels, 0, MM_DATA::word_bits));
  const std::size_t middle = row.size() / 2;
  const int left_ink = ink_in(row.first(middle)) + std::popcount(~row[middle] & left_mask);
  // The mask cuts between pixels, and this is how far the centre lies past that cut, from -0.5 to
  // 0.5. For centre 14 the cut is at 13.5, so half a pixel goes from the right side to the left;
  // for 15.5 it is 0.
  const float beyond_boundary = centre + right_pixels - (MM_DATA::word_bits - 0.5f);
  stem.left = std::max(stem.left, left_ink + beyond_boundary);
  stem.right = std::max(stem.right, ink_in(row) - left_ink - beyond_boundary);
}

}  // namespace

float MM_DATA::vertical_symmetry(int shift, const MM_DATA& other) const {
  const int offset = std::max(other.height_ / 2 + std::abs(shift) - height_ / 2, 0);
  const int row_sum = other.height_ - 1 + (shift > 0 ? -offset : offset);  // Of two rows that face each other.
  const int reach = std::max(stride_, other.stride_) / 2;
  int differing = 0;
  for (int x = -reach; x <= reach; ++x) {
    const Column upright = column(x);
    const Column turned = other.column(x);
    // Runs over the rows of both bitmaps, even where only one has them. A missing row reads as
    // paper, so ink that faces nothing counts as differing.
    for (int row = std::min(row_sum + 1 - other.height_, 0); row < std::max(height_, row_sum + 1); ++row) {
      differing += std::popcount(upright[row - height_ / 2] ^ turned[row_sum - row - other.height_ / 2]);
    }
  }
  return static_cast<float>(differing) / std::max(other.height_ * other.width_, 1);
}

// With ink on pixels 10 to 13 there are 10 leading and 18 trailing paper bits, giving 15.5 - 4 =
// 11.5. Gaps inside the run do not matter, and a word without ink gives 15.5.
float MM_DATA::run_centre(Word word) { return word_centre + (std::countl_one(word) - std::countr_one(word)) / 2.0f; }

StemOccupancy MM_DATA::il_occupancy() const {
  Rows rows;
  for (int y = 0; y < height_; ++y) {
    const auto row = std::span(words_).subspan(y * stride_, stride_);
    // Blank rows above the first ink are dropped, but later ones stay, such as the gap under a
    // dot, so that row numbers remain true distances for the slant.
    if (!rows.empty() || ink_in(row) > 0) rows.push_back(row);
  }
  while (!rows.empty() && ink_in(rows.back()) == 0) rows.pop_back();

  const int count = static_cast<int>(rows.size());
  const CentreLine centre = stem_centre(rows);
  StemOccupancy stem;
  int row = 0;
  for (; row < count / 2; ++row) measure_sides(rows[row], centre.at_top + centre.slant * row, stem);
  // `row` runs on through all three loops, and the last takes the remainder: 22 rows split into
  // 11, 5 and 6. Without ink no loop runs and all measures stay 0.
  for (; row < count / 2 + count / 4; ++row) stem.middle += static_cast<float>(ink_in(rows[row]));
  stem.middle /= static_cast<float>(std::max(count / 4, 1));
  for (; row < count; ++row) stem.foot = std::max(stem.foot, ink_in(rows[row]));
  return stem;
}

MM_SHRINK MM_DATA::make_shrink(std::uint8_t fill, ShrinkRule rule) const {
  constexpr int row_bytes = MM_SHRINK::side / 8;
  const auto combine = [&](Word a, Word b) { return rule == ShrinkRule::all ? a & b : a | b; };
  const Column middle = column(0);
  MM_SHRINK shrink;
  for (int row = 0; row < MM_SHRINK::side; ++row) {
    std::uint8_t* out = &shrink.bytes[row * row_bytes];
    const int y = 2 * row - MM_SHRINK::side;
    if (!middle.holds(y) && !middle.holds(y + 1)) {
      std::fill_n(out, row_bytes, fill);
      continue;
    }
    // If the bitmap ends within a pair, the row it holds stands in for the other, so that the set
    // bits read outside do not affect the rule. A height of 10 starts at row -5, and the pair -6
    // and -5 uses -5 twice.
    const Word both = combine(middle[middle.holds(y) ? y : y + 1], middle[middle.holds(y + 1) ? y + 1 : y]);
    const Word pairs = combine(both, both << 1);
    for (int x = 0; x < MM_SHRINK::side; ++x) {
      // Only even pixels of `pairs` are read, each already combined with its right neighbour: x =
      // 3 takes pixel 6, which stands for 6 and 7. The 0 shifted into pixel 31 is therefore never
      // seen.
      if (pairs << 2 * x >> (word_bits - 1)) set_bit(out, x);
    }
  }
  return shrink;
}

void MM_SHRINK::invert() {
  for (std::uint8_t& byte : bytes) byte = static_cast<std::uint8_t>(~byte);
}

PIXELS MM_SHRINK::make_pixels() const {
  PIXELS image;
  image.assign(side, side, side / 8, 1, std::vector(bytes.begin(), bytes.end()), standard_dpi, standard_dpi, true);
  return image;
}

PIXELS MM_DATA::make_pixels() const {
  PIXELS image;
  // The image is as wide as the stored words, padding included: a bitmap 10 pixels wide gives 32.
  image.assign(stride_ * word_bits, height_, stride_ * word_bytes, 1, in_pixel_order(words_), standard_dpi,
               standard_dpi, true);
  return image;
}

void MM_DATA::serialise(DataWriter& file) const { file.write_all(in_pixel_order(words_)); }

MM_DATA MM_DATA::deserialise(DataReader& file, int width, int height) {
  // An odd height is refused because rows count from the middle and the reference row is height /
  // 2 - 1.
  if (!file.require(width >= 0 && height >= 0 && height % 2 == 0)) return {};
  const ByteSpan bytes = file.read_bytes(static_cast<std::size_t>(height) * stride_for(width) * word_bytes);
  if (!file.ok()) return {};
  MM_DATA bitmap(width, height);
  for (std::size_t i = 0; i < bytes.size(); ++i) {
    Word& word = bitmap.words_[i / word_bytes];
    // Undoes in_pixel_order, highest byte first. Four shifts push out all the bits the constructor
    // had set.
    word = word << 8 | bytes[i];
  }
  return bitmap;
}

}  // namespace zelk
