// The bitmaps that AMM compares. Every row has an odd number of 32-bit words, and the reference pixel is pixel 15 of
// the middle word of row height / 2 - 1, so any two bitmaps line up without shifting bits.
//
// A set bit means paper in a sample, "always ink" in a black template and "always paper" in a white one. With a
// positive `shift`, rows further down in the argument face this bitmap's.
#pragma once

#include <array>
#include <cstdint>
#include <cstdlib>
#include <limits>
#include <vector>

namespace zelk {

class DataReader;
class DataWriter;
class PIXELS;

// The 32 by 32 pixels around the reference pixel at half the size, for display.
struct MM_SHRINK {
  static constexpr int side = 16;

  void invert();
  PIXELS make_pixels() const;

  std::array<std::uint8_t, side * side / 8> bytes{};
};

// Which of four pixels must be set for the one that replaces them to be.
enum class ShrinkRule { all, any };

// How the ink of a narrow stroke lies about its centre line, in pixels per row.
struct StemOccupancy {
  float left = 0;  // The most in the upper half.
  float right = 0;
  float middle = 0;  // The mean of the third quarter.
  int foot = 0;      // The most in the last.
};

class MM_DATA {
 public:
  using Word = std::uint32_t;  // The leftmost pixel is the highest bit.
  static constexpr int word_bits = 32;
  static constexpr Word all_set = ~Word{0};
  static constexpr int no_budget = std::numeric_limits<int>::max() / 2;

  // One word of each row. Rows count from the middle of the bitmap, and outside it all bits are set.
  struct Column {
    const Word* words = nullptr;
    int stride = 0;
    int top = 0;
    int height = 0;

    bool holds(int y) const { return static_cast<unsigned>(y - top) < static_cast<unsigned>(height); }
    Word operator[](int y) const { return holds(y) ? words[(y - top) * stride] : all_set; }
  };

  MM_DATA() = default;
  // A sample of an image in which 1 is ink, with (cx, cy) as its reference pixel. That may lie outside the image.
  static MM_DATA create(const PIXELS& image, int cx, int cy);

  int width() const { return width_; }
  int height() const { return height_; }
  int stride() const { return stride_; }
  int bit_count() const { return height_ * stride_ * word_bits; }
  int count_all() const;  // Of the set bits.
  // `x` counts words from the middle one.
  Column column(int x, int shift = 0) const {
    if (std::abs(x) > stride_ / 2 || words_.empty()) return {};
    return {words_.data() + stride_ / 2 + x, stride_, -(height_ / 2 + shift), height_};
  }

  // A score counts the pixels that disagree, and much more where they form solid patches. Past its budget a match stops
  // early, with some score above it.
  int match_black(int shift, const MM_DATA& sample, int budget = no_budget) const;  // Ink that the sample lacks.
  int match_white(int shift, const MM_DATA& sample, int budget = no_budget) const;  // Ink that it has too much.
  int match_all(int shift, const MM_DATA& other, int budget = no_budget) const;     // Of two samples.
  // These answer what is left of the budget, which is negative if it did not suffice.
  int quick_match_black(int shift, const MM_DATA& sample, int budget) const {
    return budget - match_black(shift, sample, budget);
  }
  int quick_match_white(int shift, const MM_DATA& sample, int budget) const {
    return budget - match_white(shift, sample, budget);
  }

  // These fold a bitmap into this template, which grows to hold it.
  void add_black(int shift, const MM_DATA& sample);
  // Keeps the bits that all who cover a place have set; `fill` goes where neither does.
  void add_white(int shift, const MM_DATA& other, Word fill = 0);

  // The share of pixels that differ from those of the other sample turned upside down.
  float vertical_symmetry(int shift, const MM_DATA& other) const;
  StemOccupancy il_occupancy() const;
  // The middle between the first and the last ink pixel of a sample's word.
  static float run_centre(Word word);

  MM_SHRINK make_shrink(std::uint8_t fill, ShrinkRule rule) const;
  PIXELS make_pixels() const;
  // A colour picture of this black template and its white one against a sample.
  PIXELS make_match_image(int shift, const MM_DATA& white, const MM_DATA& sample) const;

  // The rows alone; whoever holds the bitmap stores its size.
  void serialise(DataWriter& file) const;
  static MM_DATA deserialise(DataReader& file, int width, int height);

 private:
  MM_DATA(int width, int height);
  static int stride_for(int width) { return (width + word_bits - 1) / word_bits | 1; }
  template <class Combine>
  void fold_in(int shift, const MM_DATA& other, Combine combine);

  int width_ = 0;
  int height_ = 0;
  int stride_ = 1;
  std::vector<Word> words_;
};

// Of the ink of an image in which 1 is ink; all zero without any.
struct InkMoments {
  int cx = 0;  // The centroid is this pixel plus the fractions.
  int cy = 0;
  float fraction_x = 0;
  float fraction_y = 0;
  float sigma_x = 0;
  float sigma_y = 0;
};

InkMoments ink_moments(const PIXELS& image);

}  // namespace zelk
