// Without a baseline, only the glyphs that are read as standing on it show their height.

#include "engine/layout/words/sublines/preliminary_heights.h"

#include <algorithm>

#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/layout/words/sublines/height_evidence.h"
#include "engine/layout/words/sublines/height_tunables.h"

namespace zelk {
namespace {

int tallest_glyph(const POLY_BASE_ILIST& regions) {
  int tallest = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const BK_LINE& line : bk_lines(region.textlines)) {
      for (const BASEBOX& glyph : line.baseboxes) tallest = std::max(tallest, glyph.box.height());
    }
  }
  return tallest;
}

// The height of the box equals the top above the baseline only if the glyph stands on it, so
// others are passed over. The gap is handled before that test, as it does not depend on the
// baseline.
void add_preliminary_glyph(const BASEBOX& glyph, const BK_REGN& region, HeightHistograms& seen) {
  add_kerning_gap(glyph, region, seen.gaps);
  const int height = glyph.box.height();
  if (height < region.small_limit || glyph.lower_class != LowerClass::baseline || is_repeated_mark(glyph)) return;
  add_classed_top(height, glyph.upper_class, 1, seen);
  seen.all_tops.add(height);
}

// Tentative heights, whose counts are negative, are used too. A cap height of 27 alone gives 27 /
// 1.35 = 20; without either height the region's typical height is returned.
double best_xheight(const BK_WORD& word, const BK_REGN& region) {
  if (word.xheight_count != 0) return word.xheight;
  return word.capheight_count != 0 ? word.capheight / typical_cap_height : region.typical_height;
}

}  // namespace

void preliminary_xheight_kerngap(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, ParseFlags flags) {
  make_baseboxes(image, classifier, regions, flags);
  // One set of histograms serves all regions in turn, so it is sized for the tallest glyph of them
  // all and cleared before each. The baseboxes must exist by now, as the sizing reads them.
  HeightHistograms seen(tallest_glyph(regions), max_gap(regions));
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    const BK_REGN& record = ensure_bk_regn(region);
    seen.clear();
    for (BK_LINE& line : bk_lines(region.textlines)) {
      line.height_words.clear();
      for (const BASEBOX& glyph : line.baseboxes) add_preliminary_glyph(glyph, record, seen);
    }
    const std::unique_ptr<BK_WORD> word = make_height_word(seen, record.typical_height);
    region.xheight = static_cast<float>(best_xheight(*word, record));
    region.kern_gap = static_cast<float>(word->gap);
  }
}

}  // namespace zelk
