/*
 * Rates each text region by its clumps and smooths the outlines of noisy regions. The rating
 * stores in the region's BK_REGN whether it counts as text and what share of its clumps has a
 * reliable first choice. The smoothing is separate: it counts noisy clumps first and then changes
 * all but the smallest clumps of a region with too many.
 */
#include "engine/layout/textlines/junk_marking.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/rects/bucket_grids.h"
#include "engine/layout/records/region_record.h"
#include "engine/model/clump/candidate.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Measures against known letters, for tests of the layout.
BOOL_THRESHOLD junk_by_true_boxes{"junk_by_true_boxes", false};
INT_THRESHOLD junk_min_noisy_height{"junk_min_noisy_height", 16};  // a lower clump is too small to look ragged
INT_THRESHOLD junk_speck_area{"junk_speck_area", 16};              // smaller clumps are not worth smoothing
DOUBLE_THRESHOLD junk_noisy_share{"junk_noisy_share", 0.125};      // of ragged clumps that makes the whole region noisy

constexpr std::u16string_view unreliable_characters = u"IJLfijlrt!()?13'`[]{}<>/\\,-.:;~|+^\u00A1=*#$&@%mMwW";
constexpr int holes_of_noisy_clump = 3;

bool touches_true_box(const CLUMP& clump) { return pxy_grid.overlapping_boxes(clump.box).first != nullptr; }

float reliable_share(const CLUMP_LIST& clumps) {
  // Without clumps there is no share to take, and the division would be by zero.
  if (clumps.empty()) return 0;
  return static_cast<float>(std::ranges::count_if(clumps, has_reliable_choice)) / static_cast<float>(clumps.size());
}

bool is_noisy(const CLUMP& clump) {
  if (clump.box.height() < junk_min_noisy_height) return false;
  // A clump that is not ragged must be both narrower than high and rich in holes.
  return clump.shape_metric() == POLY_SHAPE::ragged ||
         (clump.box.width() < clump.box.height() && clump.holiness_metric() >= holes_of_noisy_clump);
}

void smooth(CLUMP& clump) {
  for (POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) outline.cleanup();
  // The box follows from the outlines, so it is taken anew after they change; the group would
  // otherwise keep the old extent.
  clump.recompute_box();
  if (CLUMPGRP* group = clump.groups.front()) group->box = clump.box;
}

}  // namespace

bool has_reliable_choice(const CLUMP& clump) {
  const CLASS_CH* choice = clump.first_choice();
  return choice && !choice->is_reject() && !is_one_of(choice->get_ch(), unreliable_characters);
}

void set_non_junk(POLY_BASE_ILIST& text_regions, bool textual_pdf) {
  // Unless the test threshold is on, known boxes exist and the page is no textual PDF, every
  // region passes as text.
  const bool all_are_text = !junk_by_true_boxes || !pxy_grid.non_empty() || textual_pdf;
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    BK_REGN& info = ensure_bk_regn(region);
    info.non_junk = all_are_text || std::ranges::any_of(region.clumps, touches_true_box);
    info.reliable_fraction = textual_pdf ? 1 : reliable_share(region.clumps);
  }
}

void clean_noisy_region_outlines(POLY_BASE_ILIST& text_regions) {
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    const auto noisy = static_cast<float>(std::ranges::count_if(region.clumps, is_noisy));
    // The share must be exceeded: of 80 clumps, 10 noisy ones change nothing and 11 do. An empty
    // region stops here too.
    if (noisy <= dblmuldbl(region.clumps.size(), junk_noisy_share)) continue;
    for (CLUMP& clump : region.clumps) {
      if (std::abs(clump.area()) > junk_speck_area) smooth(clump);
    }
  }
}

}  // namespace zelk
