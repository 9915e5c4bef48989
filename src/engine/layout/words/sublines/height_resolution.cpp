// Letter heights for text that does not show them all.
//
// Only letters such as "x" show the x-height, and only those such as "H" the cap height. A page number, a heading in
// capitals or a bullet lacks one or both, and a short word may have too few letters to be sure. Without help, "No"
// would be read as "NO" and "foo2()" as "f002()". What is missing is taken from text of the same size: in the line, the
// region, the other regions, and the page as a whole, in this order. What no other text shows follows from the usual
// proportions of print.

#include "engine/layout/words/sublines/height_resolution.h"

#include <algorithm>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/sublines/height_tunables.h"

namespace zelk {
namespace {

void adopt_mean(double& mean, int& count, double donor_mean, int donor_count) {
  if (count >= xheight_enough_evidence || donor_count <= 0) return;
  count = std::max(count, 0);
  mean = (mean * count + donor_mean * donor_count) / (count + donor_count);
  count = std::min<int>(count + donor_count, xheight_enough_evidence);
}

void adopt_height(double& mean, double& sumsq, int& count, double donor_mean, double donor_sumsq, int donor_count) {
  if (count >= xheight_enough_evidence || donor_count <= 0) return;
  const int samples = std::max(count, 0) + donor_count;
  adopt_mean(mean, count, donor_mean, donor_count);
  sumsq = (sumsq + donor_sumsq + sumsq_allowance) * count / samples;
}

// Where they are not, the one has been taken for the other.
bool heights_are_apart(const BK_WORD& word) { return word.capheight >= xheight_min_cap_ratio * word.xheight; }
bool is_complete(const BK_WORD& word) { return has_all_measures(word) && heights_are_apart(word); }
// All glyphs were of one height, which may be either.
bool is_tentative(const BK_WORD& word) { return word.xheight_count < 0 || word.capheight_count < 0; }

void assume_xheight(BK_WORD& word, double height) {
  word.xheight = height;
  word.xheight_count = xheight_enough_evidence;
  word.xheight_sumsq = word.xheight_count * height * height + 1;
}

void assume_capheight(BK_WORD& word, double height) {
  word.capheight = height;
  word.capheight_count = xheight_enough_evidence;
  word.capheight_sumsq = word.capheight_count * height * height + 1;
}

void assume_missing_descender(BK_WORD& word) {
  if (word.descender_count > 0) return;
  word.descender = typical_descender * word.xheight;
  word.descender_count = xheight_enough_evidence;
}

void complete_from_xheight(BK_WORD& word) {
  if (word.capheight_count < xheight_enough_evidence || !heights_are_apart(word)) {
    assume_capheight(word, typical_cap_height * word.xheight);
  }
  assume_missing_descender(word);
}

void complete_from_capheight(BK_WORD& word) {
  if (word.xheight_count < xheight_enough_evidence || !heights_are_apart(word)) {
    assume_xheight(word, word.capheight / typical_cap_height);
  }
  assume_missing_descender(word);
}

enum class Search { by_xheight, by_capheight, tentative };

BK_WORD* find_donor(BK_WORD& word, Search search, BK_WORD_LIST& list) {
  if (search == Search::tentative) return match_height_word_in_list(word, list);
  return search == Search::by_xheight ? find_word_by_xheight(list, word.xheight)
                                      : find_word_by_capheight(list, word.capheight);
}

BK_WORD* find_donor(BK_WORD& word, Search search, const TEXT_LINE_LIST& lines) {
  if (search == Search::tentative) return match_height_word_in_lines(word, lines);
  return search == Search::by_xheight ? find_line_word_by_xheight(lines, word.xheight)
                                      : find_line_word_by_capheight(lines, word.capheight);
}

BK_WORD* find_donor(BK_WORD& word, Search search, const POLY_BASE_ILIST& regions) {
  if (search == Search::tentative) return match_height_word_in_regions(word, regions);
  return search == Search::by_xheight ? find_region_word_by_xheight(regions, word.xheight)
                                      : find_region_word_by_capheight(regions, word.capheight);
}

bool complete_by(Search search, BK_WORD& word, const HeightScope& scope) {
  const auto adopt_from = [&](auto& place) { return adopt_height_evidence(word, find_donor(word, search, place)); };
  return adopt_from(scope.line_words) || adopt_from(scope.region_lines) || adopt_from(scope.region_words) ||
         adopt_from(scope.regions) || adopt_from(scope.page_words);
}

Search search_for(const BK_WORD& word) {
  if (is_tentative(word)) return Search::tentative;
  return word.xheight_count != 0 && word.xheight_count >= word.capheight_count ? Search::by_xheight
                                                                               : Search::by_capheight;
}

// Every donor may settle what the word's height is, so the kind of search is chosen anew each time.
bool complete_undecided(BK_WORD& word, const HeightScope& scope) {
  const auto adopt_from = [&](auto& place) {
    return adopt_height_evidence(word, find_donor(word, search_for(word), place));
  };
  if (adopt_from(scope.line_words) || adopt_from(scope.region_lines) || adopt_from(scope.region_words)) return true;
  // With this much evidence, the word's own guess is better than that of another region.
  if (word.xheight_count + word.capheight_count <= -xheight_enough_evidence) negate_counts(word);
  return adopt_from(scope.regions) || adopt_from(scope.page_words);
}

void resolve_undecided(BK_WORD& word, const HeightScope& scope) {
  if (complete_undecided(word, scope)) return;
  if (is_tentative(word) || word.xheight_count != 0) {
    if (is_tentative(word)) negate_counts(word);
    resolve_word_heights(word, scope);
  } else if (const HeightSource source = find_height_source(scope); source.level <= HeightLevel::region) {
    adopt_height_evidence(word, &source.word);
  } else {
    complete_from_capheight(word);
  }
}

// A height counts by the number of glyphs that show it.
BK_WORD* best_supported(BK_WORD_LIST& list) {
  BK_WORD* best = nullptr;
  int most = 0;
  for (BK_WORD& word : list) {
    const int support =
        std::max(word.xheight > 0 ? word.xheight_count : 0, word.capheight > 0 ? word.capheight_count : 0);
    if (support <= most) continue;
    most = support;
    best = &word;
  }
  return best;
}

bool is_strong(const BK_WORD* word) {
  return word && std::max(word->xheight_count, word->capheight_count) >= xheight_enough_evidence;
}

HeightSource nearest_strong_word(const HeightScope& scope) {
  constexpr double default_xheight = 20;
  if (BK_WORD* word = best_supported(scope.line_words); is_strong(word)) return {*word, HeightLevel::line};
  if (BK_WORD* word = best_supported(scope.region_words); is_strong(word)) return {*word, HeightLevel::region};
  if (BK_WORD* word = best_supported(scope.page_words)) {
    return {*word, is_strong(word) ? HeightLevel::page : HeightLevel::weak};
  }

  BK_WORD& stand_in = *scope.page_words.emplace_back();
  assume_xheight(stand_in, default_xheight);
  return {stand_in, HeightLevel::weak};
}

}  // namespace

bool adopt_height_evidence(BK_WORD& word, const BK_WORD* donor) {
  if (!donor) return false;
  adopt_height(word.xheight, word.xheight_sumsq, word.xheight_count, donor->xheight, donor->xheight_sumsq,
               donor->xheight_count);
  adopt_height(word.capheight, word.capheight_sumsq, word.capheight_count, donor->capheight, donor->capheight_sumsq,
               donor->capheight_count);
  adopt_mean(word.descender, word.descender_count, donor->descender, donor->descender_count);
  adopt_mean(word.gap, word.gap_count, donor->gap, donor->gap_count);
  // Two donors may have pulled them together. "No" would then pass for capitals.
  if (word.xheight_count > 0 && word.capheight_count > 0) keep_heights_apart(word);
  return is_complete(word);
}

void resolve_word_heights(BK_WORD& word, const HeightScope& scope) {
  if (is_complete(word)) return;
  if (word.xheight_count >= xheight_enough_evidence || word.xheight_count > std::max(word.capheight_count, 0)) {
    if (!complete_by(Search::by_xheight, word, scope)) complete_from_xheight(word);
  } else if (word.capheight_count > 0) {
    if (!complete_by(Search::by_capheight, word, scope)) complete_from_capheight(word);
  } else {
    resolve_undecided(word, scope);
  }
}

HeightSource find_height_source(const HeightScope& scope) {
  const HeightSource source = nearest_strong_word(scope);
  BK_WORD& word = source.word;
  if (has_all_heights(word)) return source;

  const auto adopt_from = [&](BK_WORD_LIST& list) {
    const Search search = word.xheight_count >= word.capheight_count ? Search::by_xheight : Search::by_capheight;
    return adopt_height_evidence(word, find_donor(word, search, list));
  };
  if (source.level == HeightLevel::line && adopt_from(scope.region_words)) return source;
  if (source.level <= HeightLevel::region && adopt_from(scope.page_words)) return source;

  if (word.capheight_count < xheight_enough_evidence) {
    assume_capheight(word, word.xheight > 0 ? typical_cap_height * word.xheight : word.capheight);
  }
  if (word.xheight_count < xheight_enough_evidence) assume_xheight(word, word.capheight / typical_cap_height);
  assume_missing_descender(word);
  return source;
}

// A bullet that is parted from its text has no x-height. With a height of 0 no text would match it, and the list would
// lose its bullets.
void fill_missing_xheights(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      BK_WORD* word = line.height_words.front();
      if (!word || word->xheight != 0) continue;

      line.line->set_flag(TEXTLINE_FLAGS::borrowed_xheight);
      word->xheight_count = word->descender_count = 0;
      const HeightScope scope{line.height_words, region.textlines, ensure_bk_regn(region).height_words, regions,
                              page_words};
      adopt_height_evidence(*word, &find_height_source(scope).word);
      if (!has_all_measures(*word)) resolve_word_heights(*word, scope);
    }
  }
}

}  // namespace zelk
