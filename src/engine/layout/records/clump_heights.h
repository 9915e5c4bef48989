// What the steps of blocking agree on about the height of a clump.
#pragma once

#include <utility>
#include <vector>

#include "engine/model/clump/clump.h"
#include "host/base/histogram.h"

namespace zelk {

// Anything higher is no glyph, however large the print.
inline constexpr int max_glyph_inches = 2;

inline int band_height(const CLUMP& clump) { return clump.band_bottom - clump.band_top; }
inline int box_height(const CLUMP& clump) { return clump.box.height(); }

// The neighbours in words of large print, each with the one to its right.
std::vector<std::pair<const CLUMP*, const CLUMP*>> pairs_in_words(std::vector<const CLUMP*> letters);

using HeightMeasure = int (*)(const CLUMP&);

// The heights of the clumps that are high enough to have a say in the size of the text.
struct HeightCensus {
  // Clumps lower than `small_limit` do not count, or in large print those lower than `large_print_floor`.
  HeightCensus(const CLUMP_LIST& clumps, HeightMeasure height_of, int floor, int large_print_floor);

  int median(bool ignore_leaders) const {
    return static_cast<int>((ignore_leaders && !without_leaders.empty() ? without_leaders : all).median());
  }

  int small_limit = 0;  // The floor, or half the tallest clump if that is less.
  HISTOGRAM all;
  HISTOGRAM without_leaders;
};

}  // namespace zelk
