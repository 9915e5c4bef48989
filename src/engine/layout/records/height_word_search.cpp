// Looks for a height word of a given size among those of a line, a region or the page.

#include <limits>

#include "engine/layout/records/height_word.h"
#include "engine/layout/records/region_record.h"

namespace zelk {
namespace {

// Words whose heights differ by less are of one size.
DOUBLE_THRESHOLD bkword_xheight_match{"bkword_xheight_match", 1.1};
DOUBLE_THRESHOLD bkword_capheight_match{"bkword_capheight_match", 1.125};  // the same for capitals

// Ties a height to the count kept with it, so that one search serves all three kinds. The limit is
// held by reference and therefore read at each search.
struct Measure {
  double BK_WORD::*value;
  int BK_WORD::*count;
  const DOUBLE_THRESHOLD& match_limit;
};

constexpr Measure by_xheight{&BK_WORD::xheight, &BK_WORD::xheight_count, bkword_xheight_match};
constexpr Measure by_capheight{&BK_WORD::capheight, &BK_WORD::capheight_count, bkword_capheight_match};
// Descenders have no limit of their own and share that of the x-heights.
constexpr Measure by_descender{&BK_WORD::descender, &BK_WORD::descender_count, bkword_xheight_match};

template <class Visit>
void for_each_word(BK_WORD_LIST& list, Visit visit) {
  for (BK_WORD& word : list) visit(word);
}

template <class Visit>
void for_each_word(const TEXT_LINE_LIST& lines, Visit visit) {
  for (BK_LINE& line : bk_lines(lines)) for_each_word(line.height_words, visit);
}

template <class Visit>
void for_each_word(const POLY_BASE_ILIST& regions, Visit visit) {
  for (const POLY_BASE& region : regions) {
    // Regions for which `bk_regn` gives no record are passed over.
    if (BK_REGN* record = bk_regn(region)) for_each_word(record->height_words, visit);
  }
}

template <class Scope>
BK_WORD* nearest_word(Scope& scope, const Measure& measure, double wanted) {
  BK_WORD* nearest = nullptr;
  double least = std::numeric_limits<double>::max();
  for_each_word(scope, [&](BK_WORD& word) {
    // Skips words with a count of zero or below, such as those still unresolved, and keeps zero
    // out of the division that follows.
    if (word.*measure.count <= 0 || word.*measure.value <= 0) return;
    const double ratio = wanted / word.*measure.value;
    // Folds ratios below 1 to the other side of 1. Wanted 21 against 20 gives 1.05, which fits;
    // wanted 20 against 25 gives 0.8, so 1.2, which is beyond either default limit.
    const double mismatch = ratio >= 1 ? ratio : 2 - ratio;
    if (mismatch < least) {
      least = mismatch;
      nearest = &word;
    }
  });
  // With no usable word `least` is still the largest double, so the result is null.
  return least <= measure.match_limit ? nearest : nullptr;
}

template <class Scope>
BK_WORD* match_height_word(BK_WORD& word, Scope& scope) {
  const bool x_unresolved = word.xheight_count < 0;
  // Unresolved counts are negative, so the smaller one has the greater magnitude: -5 against -2
  // rests on the x-height.
  const bool rests_on_xheight = x_unresolved && word.xheight_count < word.capheight_count;
  const double height = rests_on_xheight ? word.xheight : word.capheight;
  // The same height is tried both as an x-height and as a capital height, since it may turn out to
  // be either.
  BK_WORD* const as_xheight = nearest_word(scope, by_xheight, height);
  BK_WORD* const as_capheight = nearest_word(scope, by_capheight, height);
  // With one match or none, `word` keeps its counts as they are.
  if (!as_xheight || !as_capheight) return as_xheight ? as_xheight : as_capheight;

  // Both readings matched, so an x-height count of -3 becomes 3 and no longer keeps `word` out of
  // later searches.
  if (x_unresolved) word.xheight_count = -word.xheight_count;
  word.capheight_count = -word.capheight_count;
  return rests_on_xheight ? as_xheight : as_capheight;
}

}  // namespace

BK_WORD* find_word_by_xheight(BK_WORD_LIST& list, double height) { return nearest_word(list, by_xheight, height); }
BK_WORD* find_word_by_capheight(BK_WORD_LIST& list, double height) { return nearest_word(list, by_capheight, height); }
BK_WORD* find_word_by_descender(BK_WORD_LIST& list, double depth) { return nearest_word(list, by_descender, depth); }

BK_WORD* find_line_word_by_xheight(const TEXT_LINE_LIST& lines, double height) {
  return nearest_word(lines, by_xheight, height);
}

BK_WORD* find_line_word_by_capheight(const TEXT_LINE_LIST& lines, double height) {
  return nearest_word(lines, by_capheight, height);
}

BK_WORD* find_region_word_by_xheight(const POLY_BASE_ILIST& regions, double height) {
  return nearest_word(regions, by_xheight, height);
}

BK_WORD* find_region_word_by_capheight(const POLY_BASE_ILIST& regions, double height) {
  return nearest_word(regions, by_capheight, height);
}

// Besides returning the match this may change the counts in `word`, as do the two variants below.
BK_WORD* match_height_word_in_list(BK_WORD& word, BK_WORD_LIST& list) { return match_height_word(word, list); }

BK_WORD* match_height_word_in_lines(BK_WORD& word, const TEXT_LINE_LIST& lines) {
  return match_height_word(word, lines);
}

BK_WORD* match_height_word_in_regions(BK_WORD& word, const POLY_BASE_ILIST& regions) {
  return match_height_word(word, regions);
}

}  // namespace zelk
