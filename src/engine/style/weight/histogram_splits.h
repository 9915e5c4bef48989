// Finds where a histogram of a measure of weight divides into regular and bold.
#pragma once

#include <array>
#include <optional>
#include <span>

#include "engine/model/characters/ravlin.h"

namespace zelk::style {

// Has a bin for each percentage.
using PercentHistogram = std::array<int, 101>;

// The sum of the bins `first` to `last`, as far as they exist.
int sum_of_bins(std::span<const int> bins, int first, int last);
// The first of the highest bins from bin 1 on; 0 when they are all empty.
int first_maximum(std::span<const int> bins);

struct DensitySplit {
  std::optional<int> split;  // the last bin of the regular letters
  int first = 0;             // bin in use, a lone outlier apart
  int last = 101;
  int gap_position = -1;  // the last bin of the widest gap
  int gap_length = -1;
};

// `shares` counts the ink shares of the letters of one character.
DensitySplit find_density_split(const PercentHistogram& shares, int min_gap, Ravlin code);

// The valley between a clear peak on the left and one on the right.
std::optional<int> find_histogram_valley(std::span<const int> bins);

}  // namespace zelk::style
