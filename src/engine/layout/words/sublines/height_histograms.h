// Reads x-height, cap height and descender depth off the distribution of the glyphs' tops and bottoms.
#pragma once

#include <optional>

#include "engine/layout/records/height_word.h"
#include "host/base/histogram.h"

namespace zelk {

// Of a word, a line, a region or the page. Tops and depths are measured from the baseline.
struct HeightHistograms {
  HeightHistograms(int max_height, int max_gap);

  void clear();

  HISTOGRAM gaps;
  HISTOGRAM cap_tops;  // of the glyphs whose reading says that they reach the cap line...
  HISTOGRAM x_tops;    // ...or the x-line
  HISTOGRAM depths;
  HISTOGRAM all_tops;
};

// The whole-pixel heights from `low` to `high`, both included.
struct HeightRange {
  // Both ends are rounded, and kept within the histogram's bounds.
  static HeightRange around(int height, const HISTOGRAM& bounds, double tolerance_below, double tolerance_above);
  static HeightRange around(int height, const HISTOGRAM& bounds);

  int count_in(const HISTOGRAM& histogram) const;

  int low = 0;
  int high = -1;
};

// The lowest peak above `after` that is wanted.
template <class Predicate>
std::optional<int> first_mode(const HISTOGRAM& histogram, Predicate wanted, int after = HISTOGRAM::no_mode) {
  for (int mode = histogram.next_mode(after); mode != HISTOGRAM::no_mode; mode = histogram.next_mode(mode)) {
    if (wanted(mode)) return mode;
  }
  return std::nullopt;
}

// Fills in the three heights with their evidence. An x-height that `word` already holds serves as a first guess.
void heights_from_histograms(const HeightHistograms& seen, BK_WORD& word);

// Flags the word if a peak above the main one could be its cap height.
void flag_second_top_mode(const HISTOGRAM& tops, BK_WORD& word);

}  // namespace zelk
