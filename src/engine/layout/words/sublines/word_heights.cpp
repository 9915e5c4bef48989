// Measures the words by the chosen method, and writes their heights into baseboxes and clumps.

#include "engine/layout/words/sublines/word_heights.h"

#include "engine/layout/textlines/baselines/subline_writer.h"
#include "engine/layout/words/sublines/height_tunables.h"
#include "engine/layout/words/sublines/word_height_methods.h"
#include "engine/model/clump/candidate.h"
#include "engine/model/word/word_break.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Runs in two phases over the regions. First the chosen method visits the lines and appends word
// records to them, with the height lists of line, region and page as shared evidence. Then the
// records of each region are written as sublines into baseboxes and clumps, and clumps whose
// sublines change lose their reading. The search for word breaks moves only forward through a
// region, so its lines must be visited in the order of the breaks.
enum WordHeightMethod { by_confident_histograms = 0, simple = 1, by_histograms = 2, by_segments = 3 };

INT_THRESHOLD word_method{"xheight_word_method", by_segments};      // how the heights of a word are found
INT_THRESHOLD long_line_glyphs{"xheight_long_line_glyphs", 20};     // a line this long knows its own heights
INT_THRESHOLD large_region_lines{"xheight_large_region_lines", 3};  // and such a region those of its lines

template <class Measure>
void for_each_line(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words, Measure measure) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    BK_REGN& record = ensure_bk_regn(region);
    // One finder per region, kept across its lines, so that each line resumes where the one before
    // it stopped.
    WordBreakFinder breaks(region);
    for (BK_LINE& line : bk_lines(region.textlines)) {
      const HeightScope scope{line.height_words, region.textlines, record.height_words, regions, page_words};
      measure(LineToMeasure{line, record, scope, breaks});
    }
  }
}

void prune_all_height_words(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) prune_height_words(line.height_words);
    // Relies on for_each_line having run first, which ensures that each region has a record.
    prune_height_words(bk_regn(region)->height_words);
  }
  prune_height_words(page_words);
}

void resolve_thin_words(const LineToMeasure& target) {
  for (BK_WORD& word : target.line.words) {
    if (!has_all_heights(word)) resolve_word_heights(word, target.scope);
  }
}

void measure_by_histograms(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words, bool confident_only) {
  for_each_line(regions, page_words,
                [&](const LineToMeasure& target) { word_xheights_by_histograms(target, confident_only); });
  prune_all_height_words(regions, page_words);
  // Words that still lack a height get another try, now that all lines have added their evidence
  // and the lists are pruned.
  if (confident_only) for_each_line(regions, page_words, resolve_thin_words);
}

void set_basebox_sublines(const BK_WORD& word) {
  for (BASEBOX* glyph = word.first_box; glyph; glyph = next_in_list(glyph)) {
    // The glyph's own baseline is its bottom less base_dist. The end test follows the write,
    // because end_box belongs to the word.
    glyph->sublines = sublines_on(glyph->box.bottom - glyph->base_dist, word);
    if (glyph == word.end_box) break;
  }
}

void forget_reading(CLUMP& clump) {
  CLUMPGRP* group = clump.groups.front();
  // Forced readings and spaces keep what they have, whatever their new sublines.
  if (!group || group->flag(CLUMPGRP_FLAGS::forced) || clump.is_space()) return;
  group->clear_choices();
  group->set_flag(CLUMPGRP_FLAGS::classified, false);
}

void set_clump_sublines(const BK_WORD& word, CLUMP* first, const BSPLINE& baseline) {
  CLUMP* const end = word.word_break->end_clump;
  Sublines lines;
  for (CLUMP& clump : ClumpRun(first, end)) {
    lines = sublines_on(baseline.evaluate(clump.box.left), word);
    if (clump.set_sublines(lines)) forget_reading(clump);
  }
  // The space that ends the word takes its vertical extent from the last clump's lines and keeps
  // its width. Without a cap height the box would collapse, so it is left alone.
  if (end && end->is_space() && lines.cap_height() != 0) {
    end->box = {end->box.left, lines.cap_line, end->box.right, lines.baseline};
  }
}

void apply_word_sublines(POLY_REGN& region) {
  store_region_heights(region);
  for (BK_LINE& line : bk_lines(region.textlines)) {
    const WORDBRK* previous = nullptr;
    for (const BK_WORD& word : line.words) {
      set_basebox_sublines(word);
      // A word without a break has its baseboxes set, but there is no run of clumps to go through.
      if (!word.word_break) continue;
      // Two records may share a break when a word was split between sizes. The first runs on to
      // the end of the break, and the second then overwrites the clumps from its own first box on,
      // so the records must stay in reading order.
      CLUMP* const first = word.word_break == previous ? word.first_box->clump : word.word_break->first_clump;
      set_clump_sublines(word, first, line.line->baseline);
      previous = word.word_break;
    }
  }
}

}  // namespace

WORDBRK* WordBreakFinder::find(const BASEBOX& glyph) {
  for (WORDBRK* run = current_; run; run = run->next()) {
    // Moves current_ only on success, so a glyph that is not found does not spoil the search for
    // the next.
    if (run->clumps().contains(glyph.clump)) return current_ = run;
    // A clump that closes one run without being among its clumps counts to the run after it.
    if (glyph.clump && glyph.clump == run->end_clump && run->next()) return current_ = run->next();
  }
  log_message(LogLevel::warning, "Could not find real word for basebox!! (%d,%d)->(%d,%d)\n", glyph.box.left,
              glyph.box.top, glyph.box.right, glyph.box.bottom);
  return nullptr;
}

const BK_WORD* LineToMeasure::expected_heights(int glyph_count) const {
  // With the defaults, 20 glyphs use the line's heights; 19 use the region's if it has 3 lines,
  // and the page's if it has 2. The result is null when the chosen list is empty, which the
  // callers check.
  if (glyph_count >= long_line_glyphs) return scope.line_words.front();
  return (scope.region_lines.size() >= large_region_lines ? scope.region_words : scope.page_words).front();
}

void make_word_xheights(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  if (word_method == by_segments) {
    for_each_line(regions, page_words, word_xheights_by_segments);
  } else if (word_method == simple) {
    for_each_line(regions, page_words, word_xheights_simple);
  } else {
    // Takes any other value of the setting as well, and 0 alone asks for confident glyphs.
    measure_by_histograms(regions, page_words, word_method == by_confident_histograms);
  }
  for (POLY_REGN& region : only<POLY_REGN>(regions)) apply_word_sublines(region);
}

}  // namespace zelk
