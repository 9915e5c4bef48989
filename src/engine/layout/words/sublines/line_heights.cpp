// The evidence of the lines is pooled upwards into regions and page, and then flows back down to the lines that have
// too little of their own.

#include "engine/layout/words/sublines/line_heights.h"

#include <cmath>
#include <vector>

#include "engine/layout/textlines/baselines/subline_writer.h"
#include "engine/layout/words/sublines/height_evidence.h"
#include "engine/layout/words/sublines/height_resolution.h"
#include "engine/layout/words/sublines/height_tunables.h"

namespace zelk {
namespace {

// The two values for the `drop` argument of the pruning below: the round before the lines are
// resolved uses the first, the round after it the second.
constexpr bool merge_back = false;
constexpr bool keep_out = true;

BK_WORD_LIST& words_of(const POLY_REGN& region) { return bk_regn(region)->height_words; }

// Each line offers its front height word to both its region and the page, so a line must already
// have one.
void pool_line_words(POLY_REGN& region, BK_WORD_LIST& page_words, bool only_new_sizes) {
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    line.height_words.front()->add_height_evidence(words_of(region), only_new_sizes);
    line.height_words.front()->add_height_evidence(page_words, only_new_sizes);
  }
}

void prune_region_words(POLY_REGN& region, bool drop) {
  for (BK_LINE& line : bk_lines(region.textlines)) prune_height_words(line.height_words, drop);
  prune_height_words(words_of(region), drop);
}

void measure_page(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  const std::unique_ptr<BK_WORD> page_word = gather_height_evidence(regions);
  if (page_word->xheight_count == 0 && page_word->capheight_count == 0) {
    // An x-height of 0 with a count of 1 sends resolve_word_heights down its x-height branch
    // instead of the undecided one, while best_supported still gives a height of 0 no support.
    page_word->xheight = 0;
    page_word->xheight_count = 1;
  }
  page_word->add_height_evidence(page_words);
}

void resolve_page_word(const POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  BK_WORD& word = *page_words.front();
  if (word.xheight_count != 0 && word.capheight_count != 0) return;
  // The page has no line or region of its own, so its list fills both of those places, and the
  // lines of the last region serve as the region's lines.
  resolve_word_heights(word, {page_words, regions.back()->as<POLY_REGN>()->textlines, page_words, regions, page_words});
}

// The typical height of a region is only a rough x-height; a measured one that is anywhere near it is better. Where a
// column holds nothing but "0", it is the height of the figures, and they would be read as "o".
void replace_guessed_xheight(BK_WORD& word, const BK_REGN& region, const BK_WORD_LIST& page_words) {
  const BK_WORD& region_word = *region.height_words.front();
  const bool is_of_one_height = region_word.xheight_count == 0 && region_word.capheight_count > 0;
  // With a typical height of 30, a lone sample from 27 to 33 passes for a guess. In other regions
  // it must equal the typical height exactly.
  const double tolerance = is_of_one_height ? xheight_tolerance * region.typical_height : 0;
  const auto is_guess = [&](const BK_WORD& heights) {
    return heights.xheight_count == 1 && heights.capheight_count == 0 &&
           std::abs(heights.xheight - region.typical_height) <= tolerance;
  };
  if (!is_guess(word)) return;

  const bool is_measured = !is_of_one_height && !is_guess(region_word);
  const double measured = is_measured ? region_word.xheight : page_words.front()->xheight;
  if (is_of_one_height && measured >= word.xheight) return;  // the page's usual text is larger
  // The measured height must lie within a factor of two: a guess of 20 gives way to 11 or 39, but
  // not to 10 or 40.
  if (2 * word.xheight <= measured || 2 * measured <= word.xheight) return;
  word.xheight = measured;
  // The count stays 1, so the sum of squares must exceed the square of the new height or the
  // variance would not be positive. Going from 20 to 22 raises 400.125 to 484.125; a lower height
  // can keep the old sum.
  if (measured * measured >= word.xheight_sumsq) word.xheight_sumsq = measured * measured + sumsq_allowance;
}

void resolve_line_words(POLY_REGN& region, const POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  for (BK_LINE& line : bk_lines(region.textlines)) {
    BK_WORD& word = *line.height_words.front();
    // This has to come before the resolving, which searches for donors by the x-height that the
    // word holds at that moment.
    replace_guessed_xheight(word, *bk_regn(region), page_words);
    if (!has_all_measures(word)) {
      resolve_word_heights(word, {line.height_words, region.textlines, words_of(region), regions, page_words});
    }
  }
}

void resolve_region_word(POLY_REGN& region, const POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  BK_WORD_LIST& words = words_of(region);
  if (!has_all_measures(*words.front())) {
    resolve_word_heights(*words.front(), {words, region.textlines, words, regions, page_words});
  }
}

}  // namespace

void make_xheights(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  if (regions.empty()) return;
  std::vector<POLY_REGN*> unfinished;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (needs_sublines(region)) unfinished.push_back(&region);
  }

  measure_page(regions, page_words);
  for (POLY_REGN* region : unfinished) {
    words_of(*region).front()->add_height_evidence(page_words);
    pool_line_words(*region, page_words, /*only_new_sizes=*/false);
    prune_region_words(*region, merge_back);
  }
  prune_height_words(page_words, merge_back);

  // The page word goes first because replace_guessed_xheight falls back on its x-height.
  resolve_page_word(regions, page_words);
  for (POLY_REGN* region : unfinished) resolve_line_words(*region, regions, page_words);
  // A second loop, since the lines of one region may take heights from the words of another: all
  // lines are resolved before any region's words are pruned again or resolved.
  for (POLY_REGN* region : unfinished) {
    prune_region_words(*region, keep_out);
    resolve_region_word(*region, regions, page_words);
  }
  prune_height_words(page_words, keep_out);

  for (POLY_REGN* region : unfinished) {
    // The lines have their final heights now, and are pooled once more for sizes that the lists
    // lack.
    pool_line_words(*region, page_words, /*only_new_sizes=*/true);
    store_region_heights(*region);
  }
  apply_xheights(regions);
}

}  // namespace zelk
