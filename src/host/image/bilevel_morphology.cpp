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

ZELK_VECTORISED void unite(Word* __restrict row, const Word* other, int words) {
  for (int i = 0; i < words; ++i) row[i] |= other[i];
}

ZELK_VECTORISED void intersect(Word* __restrict row, const Word* other, int words) {
  for (int i = 0; i < words; ++i) row[i] &= other[i];
}

enum class Combination { unite, intersect };

void combine(Combination how, Word* row, const Word* other, int words) {
  how == Combination::unite ? unite(row, other, words) : intersect(row, other, words);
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

// Knows of most blank rows that they are blank, and has no work with them.
class PixelWords {
 public:
  explicit PixelWords(const CImage& image)
      : width_(image.width()),
        height_(image.height()),
        words_((width_ + word_size - 1) / word_size),
        storage_(1 + static_cast<std::size_t>(height_) * (words_ + 1)),
        other_(words_),
        is_blank_(height_) {
    for (int y = 0; y < height_; ++y) {
      std::memcpy(row(y), image.row(y), (width_ + 7) / 8);
      swap_bytes(row(y), words_);
      clear_beyond_edge(row(y));
      note_if_blank(y);
    }
  }

  // Combines each pixel with the `before` pixels on its left and the `after` pixels on its right.
  void combine_across(Combination how, int before, int after) {
    for (int y = 0; y < height_; ++y) {
      if (is_blank_[y]) continue;
      const auto combine_with_moved = [&](auto move) {
        return [=, this](int distance) {
          move(row(y), distance, other_.data(), words_);
          combine(how, row(y), other_.data(), words_);
        };
      };
      for_each_step(before, combine_with_moved(move_right));
      clear_beyond_edge(row(y));
      for_each_step(after, combine_with_moved(move_left));
      note_if_blank(y);
    }
  }

  // The same with the pixels above and below.
  void combine_down(Combination how, int above, int below) {
    const auto combine_rows = [&](int y, int other) {
      const bool other_is_blank = other < 0 || other >= height_ || is_blank_[other];
      if (how == Combination::intersect && !is_blank_[y]) {
        other_is_blank ? clear(y) : combine(how, row(y), row(other), words_);
      } else if (how == Combination::unite && !other_is_blank) {
        combine(how, row(y), row(other), words_);
        is_blank_[y] = false;
      }
    };
    for_each_step(above, [&](int distance) {
      for (int y = height_ - 1; y >= 0; --y) combine_rows(y, y - distance);
    });
    for_each_step(below, [&](int distance) {
      for (int y = 0; y < height_; ++y) combine_rows(y, y + distance);
    });
  }

  void combine_with(Combination how, const PixelWords& other) {
    combine(how, storage_.data(), other.storage_.data(), static_cast<int>(storage_.size()));
    for (int y = 0; y < height_; ++y) note_if_blank(y);
  }

  void write_to(CImage& image) && {
    const int whole_bytes = width_ / 8;
    const int beyond_edge = 0xFF >> width_ % 8;  // an image that shows part of a wider one shares its last byte
    for (int y = 0; y < height_; ++y) {
      swap_bytes(row(y), words_);
      const auto* bytes = reinterpret_cast<const std::uint8_t*>(row(y));
      std::uint8_t* out = std::copy_n(bytes, whole_bytes, image.row(y));
      if (width_ % 8 != 0) *out = static_cast<std::uint8_t>((*out & beyond_edge) | bytes[whole_bytes]);
    }
  }

 private:
  // A clear word stands on either side of each row.
  Word* row(int y) { return storage_.data() + 1 + static_cast<std::size_t>(y) * (words_ + 1); }

  void note_if_blank(int y) {
    is_blank_[y] = std::all_of(row(y), row(y) + words_, [](Word word) { return word == 0; });
  }

  void clear(int y) {
    std::fill_n(row(y), words_, 0);
    is_blank_[y] = true;
  }

  void clear_beyond_edge(Word* row) const {
    if (const int rest = width_ % word_size; rest != 0) row[words_ - 1] &= ~(~Word{0} >> rest);
  }

  int width_;
  int height_;
  int words_;  // in a row
  std::vector<Word> storage_;
  std::vector<Word> other_;
  std::vector<bool> is_blank_;  // by row
};

void filter_by_square(CImage& image, Combination how) {
  if (image.empty()) return;
  PixelWords pixels(image);
  pixels.combine_across(how, 1, 1);
  pixels.combine_down(how, 1, 1);
  std::move(pixels).write_to(image);
}

void filter_by_cross(CImage& image, Combination how) {
  if (image.empty()) return;
  PixelWords across(image);
  PixelWords down = across;
  across.combine_across(how, 1, 1);
  down.combine_down(how, 1, 1);
  across.combine_with(how, down);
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

void ImgDilatation4(CImage& image) { filter_by_cross(image, Combination::unite); }
void ImgDilatation8(CImage& image) { filter_by_square(image, Combination::unite); }
void ImgErosion4(CImage& image) { filter_by_cross(image, Combination::intersect); }
void ImgErosion8(CImage& image) { filter_by_square(image, Combination::intersect); }

void open_by_square(CImage& image, int size) {
  if (image.empty()) return;
  const int reach = composed_side(size) - 1;
  PixelWords pixels(image);
  pixels.combine_across(Combination::intersect, 0, reach);
  pixels.combine_down(Combination::intersect, 0, reach);
  pixels.combine_across(Combination::unite, reach, 0);
  pixels.combine_down(Combination::unite, reach, 0);
  std::move(pixels).write_to(image);
}

CImage long_upright_runs(const CImage& image, int length) {
  CImage result = image;
  if (image.empty()) return result;
  PixelWords pixels(image);
  pixels.combine_down(Combination::intersect, 0, length - 1);
  pixels.combine_down(Combination::unite, length - 1, 0);
  std::move(pixels).write_to(result);
  return result;
}

}  // namespace zelk
