// Growing, shrinking and opening bilevel images, 64 pixels at a time.
#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>
#include <utility>
#include <vector>

#include "host/base/vectorised.h"
#include "host/image/leptonica.h"
#include "host/image/morphology.h"

namespace zelk {
namespace {

using Word = std::uint64_t;  // the leftmost pixel is in the high bit
constexpr int word_size = 64;

using Combination = void (*)(Word* row, const Word* other, int words);

ZELK_VECTORISED void unite(Word* __restrict row, const Word* other, int words) {
  for (int i = 0; i < words; ++i) row[i] |= other[i];
}

ZELK_VECTORISED void intersect(Word* __restrict row, const Word* other, int words) {
  for (int i = 0; i < words; ++i) row[i] &= other[i];
}

// Both moves take what comes in from the words next to the row. `distance` is less than a word.
ZELK_VECTORISED void move_left(const Word* row, int distance, Word* __restrict moved, int words) {
  for (int i = 0; i < words; ++i) moved[i] = row[i] << distance | row[i + 1] >> (word_size - distance);
}

ZELK_VECTORISED void move_right(const Word* row, int distance, Word* __restrict moved, int words) {
  for (int i = 0; i < words; ++i) moved[i] = row[i] >> distance | row[i - 1] << (word_size - distance);
}

ZELK_VECTORISED void swap_bytes(Word* row, int words) {
  if constexpr (std::endian::native == std::endian::little) {
    for (int i = 0; i < words; ++i) row[i] = __builtin_bswap64(row[i]);
  }
}

// Once a pixel stands for itself and the `n` next ones, those of another `n + 1` can be added at a stroke.
template <typename Step>
void for_each_step(int reach, Step step) {
  for (int reached = 0; reached < reach;) {
    const int distance = std::min({reached + 1, reach - reached, word_size - 1});
    step(distance);
    reached += distance;
  }
}

class PixelWords {
 public:
  explicit PixelWords(const CImage& image)
      : width_(image.width()),
        height_(image.height()),
        words_((width_ + word_size - 1) / word_size),
        storage_(1 + static_cast<std::size_t>(height_) * (words_ + 1)),
        other_(words_) {
    for (int y = 0; y < height_; ++y) {
      std::memcpy(row(y), image.row(y), (width_ + 7) / 8);
      swap_bytes(row(y), words_);
      clear_beyond_edge(row(y));
    }
  }

  // Combines each pixel with the `before` pixels on its left and the `after` pixels on its right.
  void combine_across(Combination combine, int before, int after) {
    for (int y = 0; y < height_; ++y) {
      const auto combine_with_moved = [&](auto move) {
        return [=, this](int distance) {
          move(row(y), distance, other_.data(), words_);
          combine(row(y), other_.data(), words_);
        };
      };
      for_each_step(before, combine_with_moved(move_right));
      clear_beyond_edge(row(y));
      for_each_step(after, combine_with_moved(move_left));
    }
  }

  // The same with the pixels above and below.
  void combine_down(Combination combine, int above, int below) {
    std::ranges::fill(other_, 0);
    const auto row_or_clear = [&](int y) { return y >= 0 && y < height_ ? row(y) : other_.data(); };
    for_each_step(above, [&](int distance) {
      for (int y = height_ - 1; y >= 0; --y) combine(row(y), row_or_clear(y - distance), words_);
    });
    for_each_step(below, [&](int distance) {
      for (int y = 0; y < height_; ++y) combine(row(y), row_or_clear(y + distance), words_);
    });
  }

  void combine_with(Combination combine, const PixelWords& other) {
    combine(storage_.data(), other.storage_.data(), static_cast<int>(storage_.size()));
  }

  void write_to(CImage& image) && {
    CImage result(image.size(), image.resolution(), 1);
    for (int y = 0; y < height_; ++y) {
      swap_bytes(row(y), words_);
      std::memcpy(result.row(y), row(y), (width_ + 7) / 8);
    }
    image.paste(0, 0, result, result.bounds());
  }

 private:
  // A clear word stands on either side of each row.
  Word* row(int y) { return storage_.data() + 1 + static_cast<std::size_t>(y) * (words_ + 1); }

  void clear_beyond_edge(Word* row) const {
    if (const int rest = width_ % word_size; rest != 0) row[words_ - 1] &= ~(~Word{0} >> rest);
  }

  int width_;
  int height_;
  int words_;  // in a row
  std::vector<Word> storage_;
  std::vector<Word> other_;
};

void filter_by_square(CImage& image, Combination combine) {
  if (image.empty()) return;
  PixelWords pixels(image);
  pixels.combine_across(combine, 1, 1);
  pixels.combine_down(combine, 1, 1);
  std::move(pixels).write_to(image);
}

void filter_by_cross(CImage& image, Combination combine) {
  if (image.empty()) return;
  PixelWords across(image);
  PixelWords down = across;
  across.combine_across(combine, 1, 1);
  down.combine_down(combine, 1, 1);
  across.combine_with(combine, down);
  std::move(across).write_to(image);
}

// The limits on what is solid were found with squares that are made up of two smaller ones, 12 pixels wide for 11
// or 13. Wider ones are pieced together from squares of 63 that overlap by a pixel.
int composed_side(int side) {
  constexpr int widest_piece = 63;
  if (side == widest_piece + 1) return widest_piece;
  if (side > widest_piece) return widest_piece - 1 + composed_side(side - widest_piece + 1);
  int pieces = 1;
  int side_of_piece = side;
  selectComposableSizes(side, &pieces, &side_of_piece);
  return pieces * side_of_piece;
}

}  // namespace

void ImgDilatation4(CImage& image) { filter_by_cross(image, unite); }
void ImgDilatation8(CImage& image) { filter_by_square(image, unite); }
void ImgErosion4(CImage& image) { filter_by_cross(image, intersect); }
void ImgErosion8(CImage& image) { filter_by_square(image, intersect); }

void open_by_square(CImage& image, int size) {
  if (image.empty()) return;
  const int reach = composed_side(size) - 1;
  PixelWords pixels(image);
  pixels.combine_across(intersect, 0, reach);
  pixels.combine_down(intersect, 0, reach);
  pixels.combine_across(unite, reach, 0);
  pixels.combine_down(unite, reach, 0);
  std::move(pixels).write_to(image);
}

}  // namespace zelk
