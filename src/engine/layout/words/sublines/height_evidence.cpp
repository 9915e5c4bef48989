/*
 * Counts the tops, depths and gaps of the glyphs in regions that need sublines, and turns the
 * counts into height words. One walk over a line feeds three sets of histograms: the line's, the
 * region's and the page's. The line's set is cleared and turned into a word for each line, the
 * region's for each region, while the page's runs on to the end. All three have the same bounds,
 * measured beforehand over all regions. The classes of the glyphs must be known before their tops
 * are counted.
 */
#include "engine/layout/words/sublines/height_evidence.h"

#include <algorithm>
#include <cstdlib>
#include <limits>

#include "engine/layout/textlines/baselines/subline_writer.h"
#include "engine/run/global_info.h"
#include "host/base/arithmetic.h"
#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD max_kerning_gap{"xheight_max_kerning_gap", 0.5};  // in typical heights

// Most Cyrillic capitals are their small letters enlarged. But a small р or у hangs below its neighbours. So the Р of a
// "РОСТ" on a line of its own, which stands beside them, shows that all are capitals.
void find_standing_capitals(BK_LINE& line) {
  constexpr int min_neighbours = 2;       // In a small "щур", the only one hangs, too.
  constexpr double max_difference = 0.1;  // of their feet, in heights of the letter
  const auto may_hang = [](const BASEBOX& glyph) {
    return glyph.clump && is_one_of(latin_twin(glyph.clump->first_char()), u"PpYy");
  };
  int neighbours = 0;
  double highest_foot = std::numeric_limits<double>::max();
  for (const BASEBOX& glyph : line.baseboxes) {
    if (glyph.upper_class != UpperClass::none) return;  // an А or a figure tells more
    // Neighbours must be letters or figures, since a dash or a quote would give a false foot.
    if (!glyph.clump || !ChrUIsAlNum(glyph.clump->first_char()) || may_hang(glyph)) continue;
    ++neighbours;
    // `base_dist` grows downwards, so the least one belongs to the highest foot.
    highest_foot = std::min(highest_foot, glyph.base_dist);
  }
  if (neighbours < min_neighbours) return;
  for (BASEBOX& glyph : line.baseboxes) {
    // With a height of 30 and the highest foot at 1, a letter at 3 stands and becomes a capital,
    // while one at 9 hangs and stays unclassed.
    if (may_hang(glyph) && glyph.base_dist - highest_foot < max_difference * glyph.box.height())
      glyph.upper_class = glyph.upper_class_sure = UpperClass::ascender;
  }
}

// The gap and the depth are counted before the test of the top, so that glyphs too low to tell a
// height still add to them.
void add_glyph(const BASEBOX& glyph, const BK_REGN& region, HeightHistograms& seen) {
  add_kerning_gap(glyph, region, seen.gaps);
  if (glyph.band_shift == BandShift::below) {
    seen.depths.add(depth_of(glyph), glyph.lower_class == LowerClass::descender ? xheight_class_weight.value() : 1);
  }

  const int top = top_of(glyph);
  if (top < region.small_limit || is_repeated_mark(glyph)) return;
  add_classed_top(top, glyph.upper_class, 1, seen);
  // A top without a class goes into `all_tops` alone, a classed one into both. A full stop is kept
  // out here, even if it reaches above `small_limit`.
  if (!glyph.clump || glyph.clump->first_char() != u'.') seen.all_tops.add(top);
}

// Takes in the regions without sublines too, though their glyphs are never counted. Their sizes
// can only widen the bounds.
HeightHistograms histograms_for(const POLY_BASE_ILIST& regions) {
  int largest = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const BK_LINE& line : bk_lines(region.textlines)) largest = std::max(largest, max_top_or_depth(line));
  }
  return {largest, max_gap(regions)};
}

void replace_height_words(BK_WORD_LIST& words, const HeightHistograms& seen, const BK_REGN& region) {
  words.clear();
  words.push_back(make_height_word(seen, region.typical_height));
}

}  // namespace

int max_top_or_depth(const BK_LINE& line) {
  int largest = 0;
  for (const BASEBOX& glyph : line.baseboxes) largest = std::max({largest, top_of(glyph), depth_of(glyph)});
  return largest;
}

int max_gap(const POLY_BASE_ILIST& regions) {
  // At least 1, because `add_kerning_gap` counts touching and overlapping glyphs as a gap of 1.
  int largest = 1;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      for (BASEBOX& glyph : line.baseboxes) {
        if (const BASEBOX* next = next_in_list(&glyph)) largest = std::max(largest, next->box.left - glyph.box.right);
      }
    }
  }
  return largest;
}

void add_kerning_gap(const BASEBOX& glyph, const BK_REGN& region, HISTOGRAM& gaps) {
  const BASEBOX* next = next_in_list(&glyph);
  if (!next || !glyph.clump || is_repeated_mark(glyph) || is_repeated_mark(*next)) return;
  // The next glyph must lie in the same clump or in the one right behind it. A space between two
  // words is a clump of its own and so breaks the chain.
  if (next->clump != glyph.clump && next->clump != glyph.clump->next()) return;

  // An overlap of 3 counts as 1. With a typical height of 30, gaps of 15 or more are left out.
  const int gap = std::max(1, next->box.left - glyph.box.right);
  if (gap < dblmuldbl(max_kerning_gap, region.typical_height)) gaps.add(gap);
}

void add_classed_top(int top, UpperClass upper, int weight, HeightHistograms& seen) {
  if (upper == UpperClass::x_line) seen.x_tops.add(top, weight);
  if (upper == UpperClass::ascender) seen.cap_tops.add(top, weight);
}

std::unique_ptr<BK_WORD> make_height_word(const HeightHistograms& seen, int guessed_xheight) {
  auto word = std::make_unique<BK_WORD>();
  // Must be set first: `heights_from_histograms` falls back on this guess where the tops leave the
  // matter open.
  word->xheight = guessed_xheight;
  heights_from_histograms(seen, *word);
  word->gap = seen.gaps.median();
  word->gap_count = seen.gaps.total_count();
  return word;
}

std::unique_ptr<BK_WORD> gather_height_evidence(POLY_BASE_ILIST& regions) {
  HeightHistograms on_page = histograms_for(regions);
  // Copied while still empty, just for the bounds.
  HeightHistograms in_region = on_page;
  HeightHistograms in_line = on_page;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (!needs_sublines(region)) continue;
    BK_REGN& record = *bk_regn(region);
    in_region.clear();
    for (BK_LINE& line : bk_lines(region.textlines)) {
      in_line.clear();
      // Has to come before the glyphs are added, since it changes their classes.
      if (GlobalInfo::language_type().has(LanguageScript::cyrillic)) find_standing_capitals(line);
      for (const BASEBOX& glyph : line.baseboxes) {
        for (HeightHistograms* seen : {&in_line, &in_region, &on_page}) add_glyph(glyph, record, *seen);
      }
      replace_height_words(line.height_words, in_line, record);
    }
    replace_height_words(record.height_words, in_region, record);
  }

  // Nothing is left that could settle the page's own heights.
  std::unique_ptr<BK_WORD> page_word = make_height_word(on_page, 0);
  // A negative count marks heights in doubt. Only its size is kept here.
  page_word->xheight_count = std::abs(page_word->xheight_count);
  page_word->capheight_count = std::abs(page_word->capheight_count);
  return page_word;
}

}  // namespace zelk
