/*
 * Turns fitted baselines and measured heights into rows for each glyph, and copies heights to
 * lines and regions. The row of a glyph's baseline is recovered from its `base_dist`, so the
 * distances must already be measured against the final baseline. A flag on the region's record
 * keeps finished regions from being done again.
 */
#include "engine/layout/textlines/baselines/subline_writer.h"

#include "engine/layout/records/region_record.h"

namespace zelk {

Sublines sublines_on(double baseline, const BK_WORD& heights) {
  // Each row is rounded from the exact baseline, so errors do not add up: 100.4 gives 100, and an
  // x-height of 20.8 gives 79.6, hence 80.
  const auto row = [](double y) { return static_cast<int>(y + 0.5); };
  return {.baseline = row(baseline),
          .x_line = row(baseline - heights.xheight),
          .cap_line = row(baseline - heights.capheight),
          .descender_line = row(baseline + heights.descender)};
}

void set_line_sublines(TEXT_LINE& line) {
  BK_LINE* record = bk_line(line);
  if (!record || record->height_words.empty()) return;

  const BK_WORD& heights = *record->height_words.front();
  line.xheight = static_cast<float>(heights.xheight);
  for (BASEBOX& glyph : record->baseboxes) {
    // Bottom less distance is the baseline at this glyph, 104 - 4 = 100, so the rows follow a
    // sloping or curved line.
    glyph.sublines = sublines_on(glyph.box.bottom - glyph.base_dist, heights);
    if (glyph.clump) glyph.clump->set_sublines(glyph.sublines);
  }
}

void apply_xheights(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (!needs_sublines(region)) continue;
    for (TEXT_LINE& line : region.textlines) set_line_sublines(line);
    bk_regn(region)->set_flag(BKREG_SUBLINES_DONE);
  }
}

void store_region_heights(POLY_REGN& region) {
  const BK_WORD* heights = ensure_bk_regn(region).height_words.front();
  if (!heights) return;
  region.xheight = static_cast<float>(heights->xheight);
  region.kern_gap = static_cast<float>(heights->gap);
}

bool needs_sublines(const POLY_REGN& region) {
  const BK_REGN* record = bk_regn(region);
  return record && !record->flag(BKREG_SUBLINES_DONE);
}

}  // namespace zelk
