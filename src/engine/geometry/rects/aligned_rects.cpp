// Each band is averaged into the run above it for as long as their widths stay alike.

#include "engine/geometry/rects/aligned_rects.h"

#include <algorithm>
#include <cstdlib>

namespace zelk {

std::vector<tagRECT> merge_aligned_rects(std::span<const tagRECT> bands, int tolerance) {
  constexpr int min_tolerance = 4;
  tolerance = std::max(tolerance, min_tolerance);

  std::vector<tagRECT> merged;
  int first_width = 0;  // keeps a run from drifting
  for (const tagRECT& band : bands) {
    if (merged.empty() || std::abs(merged.back().width() - band.width()) >= tolerance ||
        std::abs(first_width - band.width()) >= 2 * tolerance) {
      merged.push_back(band);
      first_width = std::abs(band.width());
    } else {
      tagRECT& run = merged.back();
      run = {(run.left + band.left) / 2, run.top, (run.right + band.right) / 2, band.bottom};
    }
  }
  return merged;
}

}  // namespace zelk
