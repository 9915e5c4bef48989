// Moves clumps into a region, and derives from them what the region knows about its text.

#include "engine/layout/decomp/region_clumps.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/layout/outlines/metrics.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_speck_max_steps{"pparse_speck_max_steps", 12};  // an outline this short is a speck

bool is_more_than_speck(const CLUMP& clump) {
  return clump.first_outline() && clump.first_outline()->count > pparse_speck_max_steps;
}

}  // namespace

std::optional<int> find_clumps_in_block(CLUMP_LIST& clumps, POLY_REGN& region, bool keep) {
  const bool is_own_list = &clumps == &region.clumps;
  if (!is_own_list) CLUMP::fast_centrement(region, clumps, region.clumps);
  align_clump_orientation(region);
  if (!keep && std::ranges::none_of(region.clumps, is_more_than_speck)) {
    if (!is_own_list) clumps.splice_front(region.clumps);
    return std::nullopt;
  }

  POLY_BASE_LIST outlines;
  int tally = 0;
  int inverse_balance = 0;
  for (const CLUMP& clump : region.clumps) {
    for (POLY_BASE& outline : clump.outlines) outlines.push_back(take_from_list(&outline));
    tally += evaluate_textline_metric(clump);
    inverse_balance += clump.first_outline() && clump.first_outline()->is_hole() ? 1 : -1;
  }
  region.add_children(outlines);
  region.set_region_flag(REGN_FLAGS::inverse, inverse_balance > 0);
  region.text_tally = tally;
  return tally;
}

void align_clump_orientation(POLY_REGN& region) {
  if (region.type != REGN_TYPE::TEXT) return;
  const bool vertical = region.region_flag(REGN_FLAGS::vertical_text);
  for (CLUMP& clump : region.clumps) {
    if (clump.flag(CLUMP_FLAGS::vertical_text) == vertical) continue;
    clump.set_flag(CLUMP_FLAGS::vertical_text, vertical);
    clump.band_top = vertical ? clump.box.left : clump.box.top;
    clump.band_bottom = vertical ? clump.box.right : clump.box.bottom;
  }
}

}  // namespace zelk
