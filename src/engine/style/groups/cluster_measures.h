// Measures the heights, the slant and the face of a set of letters.
#pragma once

#include <array>
#include <span>

#include "engine/style/groups/style_group.h"

namespace zelk::style {

// Heights in 64 bins, each 2 to the power of `shift` pixels wide.
class HeightHistogram {
 public:
  static constexpr int bin_count = 64;

  // The least shift at which the height has a bin.
  static int shift_for(int height);

  explicit HeightHistogram(int shift) : shift_(shift) {}

  void add(int height, int weight = 1);
  int total() const { return total_; }
  // The mean of one or two samples, the median of more; 0 without any.
  int typical() const;

 private:
  std::array<int, bin_count> bins_{};
  int shift_;
  int total_ = 0;
};

// Capitals are between 5/4 and 7/4 of the x-height in any text face.
constexpr bool heights_agree(int tall_height, int x_height) {
  return tall_height >= 5 * x_height / 4 && tall_height <= 7 * x_height / 4;
}

// A letter whose height is that of the capitals.
bool is_tall_letter(const GalleyLetter& letter);

// Also flags the initials of the words in small capitals.
StyleGroup measure_cluster(const LetterList& members, std::span<GalleyLetter> letters, bool dot_matrix);

}  // namespace zelk::style
