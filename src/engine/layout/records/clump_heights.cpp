/*
 * Judges the size of text from its clumps, by a census of their heights that leaves out the small
 * ones and by a search for letters that stand side by side.
 */
#include "engine/layout/records/clump_heights.h"

#include <algorithm>

#include "host/base/statistics.h"

namespace zelk {

HeightCensus::HeightCensus(const CLUMP_LIST& clumps, HeightMeasure height_of, int floor, int large_print_floor) {
  int tallest = 0;
  STAT_1D heights;
  for (const CLUMP& clump : clumps) {
    tallest = std::max(tallest, height_of(clump));
    heights.add(height_of(clump));
  }
  small_limit = std::min(floor, tallest / 2);
  const bool large_print = large_print_floor < static_cast<int>(heights.mean()) / 2;
  // With a `large_print_floor` of 20, a mean height of 50 sets the cut at 20, since 20 < 25; a
  // mean of 40 leaves it at `small_limit`.
  const int min_counted = large_print ? large_print_floor : small_limit;

  all.set_min_max(0, tallest);
  without_leaders.set_min_max(0, tallest);
  for (const CLUMP& clump : clumps) {
    if (height_of(clump) < min_counted) continue;
    all.add(height_of(clump));
    if (!clump.flag(CLUMP_FLAGS::row_repeat)) without_leaders.add(height_of(clump));
  }
}

std::vector<std::pair<const CLUMP*, const CLUMP*>> pairs_in_words(std::vector<const CLUMP*> letters) {
  std::ranges::stable_sort(letters, {}, [](const CLUMP* letter) { return letter->box.left; });
  std::vector<std::pair<const CLUMP*, const CLUMP*>> pairs;
  for (auto left = letters.begin(); left != letters.end(); ++left) {
    const I2BOX& box = (*left)->box;
    // The letters are sorted by left edge, so the first gap as wide as the letter is high ends the
    // search. Until then a letter may join several pairs.
    for (auto right = left + 1; right != letters.end() && (*right)->box.left - box.right < box.height(); ++right) {
      if (4 * box.v_overlap((*right)->box) >= 3 * std::max(box.height(), (*right)->box.height()))
        pairs.emplace_back(*left, *right);
    }
  }
  return pairs;
}

}  // namespace zelk
