#include "engine/layout/textlines/making/height_filter.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "engine/layout/records/clump_heights.h"
#include "engine/layout/records/ditto_marks.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/textlines/making/line_making.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Boxes in place of bands where most bands are too high.
BOOL_THRESHOLD makeline_choose_measure{"makeline_choose_measure", false};
// Where the larger of band and box is taken for the height of a clump.
enum LargerMeasure { nowhere = 0, in_statistics = 1, in_sorting_too = 2 };
INT_THRESHOLD makeline_larger_measure{"makeline_larger_measure", nowhere};  // where the larger of the two counts

// In pixels; lower clumps of large print are no letters.
INT_THRESHOLD makeline_large_print_floor{"makeline_large_print_floor", 17};
// Dots that lead along a line have no say in its height.
BOOL_THRESHOLD makeline_ignore_leaders{"makeline_ignore_leaders", true};
// Clumps this much off the median height wait for the third pass.
DOUBLE_THRESHOLD makeline_height_spread{"makeline_height_spread", 0.6};

int larger_height(const CLUMP& clump) { return std::max(box_height(clump), band_height(clump)); }

bool mostly_in_higher_bands(const CLUMP_LIST& clumps) {
  int balance = 0;
  for (const CLUMP& clump : clumps) balance += (band_height(clump) > box_height(clump) ? 1 : -1) * clump.box.width();
  return balance > 0;
}

// In a region of their own they may lie in no band, and then their two ticks would become two lines.
bool are_bandless_ditto_marks(const CLUMP_LIST& clumps) {
  return std::ranges::all_of(clumps, [](const CLUMP& clump) { return band_height(clump) == 0; }) &&
         are_ditto_marks(clumps);
}

// Answers the median height.
int measure_sizes(const CLUMP_LIST& clumps, HeightMeasure height_of, BK_REGN& info) {
  info.start_x = std::numeric_limits<int>::max();
  for (const CLUMP& clump : clumps) info.start_x = std::min<int>(info.start_x, clump.box.left);
  const HeightCensus heights(clumps, height_of, makeline_max_small_limit, makeline_large_print_floor);
  info.small_limit = heights.small_limit;
  return heights.median(makeline_ignore_leaders);
}

// The normal heights always include that of the clump nearest the median.
void set_odd_heights_aside(CLUMP_LIST& clumps, int median, HeightMeasure measured, HeightMeasure sorted,
                           BK_REGN& info) {
  int nearest = max_coordinate;
  for (const CLUMP& clump : clumps) nearest = std::min(nearest, std::abs(measured(clump) - median));
  const int highest = std::max<int>(std::ceil(dblmuldbl(1 + makeline_height_spread, median)), median + nearest + 1);
  const int lowest = std::min<int>(std::floor(dblmuldbl(1 - makeline_height_spread, median)), median - nearest - 1);
  info.big_clumps.splice_back(clumps.extract_if([&](const CLUMP& clump) { return sorted(clump) > highest; }));
  info.small_clumps.splice_back(clumps.extract_if([&](const CLUMP& clump) { return sorted(clump) < lowest; }));
}

}  // namespace

void filter_clumps(POLY_REGN& region) {
  const bool by_box =
      are_bandless_ditto_marks(region.clumps) || (makeline_choose_measure && !mostly_in_higher_bands(region.clumps));
  const auto measure = [&](LargerMeasure larger_from) -> HeightMeasure {
    if (by_box) return box_height;
    return makeline_larger_measure >= larger_from ? larger_height : band_height;
  };
  BK_REGN& info = ensure_bk_regn(region);
  const int median = measure_sizes(region.clumps, measure(in_statistics), info);
  set_odd_heights_aside(region.clumps, median, measure(in_statistics), measure(in_sorting_too), info);
  info.typical_height = std::max(median, 1);
}

}  // namespace zelk
