// The exported entries that merge like colours.
#include <algorithm>
#include <climits>

#include "engine/colour/palette/consolidation.h"
#include "engine/face/zelk.h"
#include "host/image/pixels.h"
#include "host/services/threads.h"

namespace zelk {
namespace {

// Caps the limit before the cast. 4294967295 would otherwise turn into -1; here it becomes
// 2147483647.
int as_merge_limit(unsigned limit) { return static_cast<int>(std::min<unsigned>(limit, INT_MAX)); }

// 0 when the work fails.
template <class Work>
int count_or_none(Work work) {
  // Set only when the work has returned, so an exception leaves the 0.
  int count = 0;
  catch_exceptions([&] {
    count = work();
    return RECERR::ok;
  });
  return count;
}

}  // namespace

int ColorConsImage(PIXELS* image, unsigned mode, PIXELS* indices, Palette* palette, unsigned merge_limit,
                   std::vector<std::uint32_t>* counts) {
  if (!image || !indices || !palette) return 0;
  return count_or_none([&] {
    // The result is held apart until it is complete. If the merging throws, the caller's indices,
    // palette and counts are unchanged.
    ConsolidatedImage result = color_consolidate_image(*image->get_cimage(), static_cast<ConsolidationMode>(mode),
                                                       as_merge_limit(merge_limit));
    indices->assign(std::move(result.indexes));
    *palette = result.palette;
    if (counts) *counts = result.counts;
    return static_cast<int>(result.counts.size());
  });
}

int ColorConsPalette(objcolor* colours, unsigned count, Palette* palette, unsigned merge_limit) {
  // Null colours are accepted if the count is 0, so an empty list still reaches the merging.
  if (!palette || (!colours && count > 0)) return 0;
  return count_or_none([&] {
    return color_consolidate_palette({colours, count}, *palette, as_merge_limit(merge_limit));
  });
}

}  // namespace zelk
