// Making and accumulating bitmaps.

#include "engine/recognition/classify/amm/bitmap.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "host/base/vectorised.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

using Word = MM_DATA::Word;

// The image's bytes of a row, with the bits beyond its width cleared.
template <class Visit>
void for_each_ink_byte(const PIXELS& image, Visit visit) {
  const int width = image.x_size();
  for (int y = 0; y < image.y_size(); ++y) {
    const std::uint8_t* row = image.row(y);
    for (int x = 0; x < width; x += 8) {
      // The shift comes before the mask: with three pixels left, 0xff00 >> 3 is 0x1fe0, whose low
      // byte 0xe0 keeps just the three leftmost. MM_DATA::create relies on this, as stray bits
      // past the width could spill beyond a row.
      const auto byte = static_cast<std::uint8_t>(row[x / 8] & 0xff00 >> std::min(width - x, 8));
      if (byte != 0) visit(x, y, byte);
    }
  }
}

// Sums over the set pixels of one byte, numbered from 0 at its highest bit: 0xa0 has pixels 0 and
// 2, so count 2, sum 2 and squares 4.
struct ByteMoments {
  int count = 0;
  int sum = 0;
  int squares = 0;
};

constexpr std::array<ByteMoments, 256> byte_moments = [] {
  std::array<ByteMoments, 256> table{};
  for (int byte = 0; ByteMoments & moments : table) {
    for (int x = 0; x < 8; ++x) {
      if (byte & 0x80 >> x) moments = {moments.count + 1, moments.sum + x, moments.squares + x * x};
    }
    ++byte;
  }
  return table;
}();

struct AxisSums {
  std::int64_t sum = 0;
  std::int64_t squares = 0;

  float mean(int count) const { return static_cast<float>(sum) / static_cast<float>(count); }
  // Rounding can bring the difference just below zero, hence the floor before the root. `count`
  // must not be zero, which ink_moments ensures by returning early.
  float sigma(int count) const {
    const auto total = static_cast<double>(sum);
    return static_cast<float>(std::sqrt(std::max(static_cast<double>(squares) - total * total / count, 0.0) / count));
  }
};

}  // namespace

MM_DATA::MM_DATA(int width, int height)
    : width_(width), height_(height), stride_(stride_for(width)), words_(height_ * stride_, all_set) {}

MM_DATA MM_DATA::create(const PIXELS& image, int cx, int cy) {
  MM_DATA sample(2 * std::max(cx + 1, image.x_size() - cx - 1), 2 * std::max(cy + 1, image.y_size() - cy - 1));
  // These offsets carry (cx, cy) to the reference pixel: for a width of 40 and cx 19 a row has
  // three words, `left` is 48 - 1 - 19 = 28, and pixel 19 lands on 47, pixel 15 of the middle
  // word.
  const int left = sample.stride_ * word_bits / 2 - 1 - cx;
  const int top = sample.height_ / 2 - 1 - cy;
  for_each_ink_byte(image, [&](int x, int y, std::uint8_t ink) {
    Word* word = &sample.words_[(top + y) * sample.stride_ + (left + x) / word_bits];
    // The 64 bits stand for two neighbouring words, as a byte may straddle them. The second is
    // touched only if ink falls there, since nothing follows the last word of the last row.
    const std::uint64_t placed = std::uint64_t{ink} << (2 * word_bits - 8 - (left + x) % word_bits);
    word[0] &= ~static_cast<Word>(placed >> word_bits);
    if (const auto overflow = static_cast<Word>(placed)) word[1] &= ~overflow;
  });
  return sample;
}

ZELK_VECTORISED int MM_DATA::count_all() const {
  int count = 0;
  for (const Word word : words_) count += std::popcount(word);
  return count;
}

template <class Combine>
void MM_DATA::fold_in(int shift, const MM_DATA& other, Combine combine) {
  // Twice the shift, because the height grows evenly about the middle: 20 rows shifted by -3 run
  // from -7 to 12, which takes 26.
  MM_DATA grown(std::max(width_, other.width_), std::max(height_, other.height_ + 2 * std::abs(shift)));
  for (int word = 0; word < grown.stride_; ++word) {
    const Column own = column(word - grown.stride_ / 2);
    const Column added = other.column(word - grown.stride_ / 2, shift);
    for (int row = 0; row < grown.height_; ++row) {
      grown.words_[row * grown.stride_ + word] = combine(own, added, row - grown.height_ / 2);
    }
  }
  *this = std::move(grown);
}

void MM_DATA::add_black(int shift, const MM_DATA& sample) {
  // An empty template reads as all set, so the first sample leaves exactly its ink. Later, a place
  // the template does not cover gets 0, as an earlier sample had no ink there.
  const bool is_first = words_.empty();
  fold_in(shift, sample,
          [&](Column own, Column added, int y) { return is_first || own.holds(y) ? own[y] & ~added[y] : 0; });
}

void MM_DATA::add_white(int shift, const MM_DATA& other, Word fill) {
  fold_in(shift, other,
          [&](Column own, Column added, int y) { return own.holds(y) || added.holds(y) ? own[y] & added[y] : fill; });
}

InkMoments ink_moments(const PIXELS& image) {
  int count = 0;
  AxisSums across;
  AxisSums down;
  for_each_ink_byte(image, [&](std::int64_t x, std::int64_t y, std::uint8_t ink) {
    const ByteMoments& byte = byte_moments[ink];
    count += byte.count;
    across.sum += byte.count * x + byte.sum;
    // The sum of (x + i) squared over the byte's set pixels i, multiplied out.
    across.squares += byte.count * x * x + 2 * x * byte.sum + byte.squares;
    down.sum += byte.count * y;
    down.squares += byte.count * y * y;
  });
  if (count == 0) return {};

  const float x = across.mean(count);
  const float y = down.mean(count);
  return {static_cast<int>(x), static_cast<int>(y), x - std::trunc(x),
          y - std::trunc(y),   across.sigma(count), down.sigma(count)};
}

}  // namespace zelk
