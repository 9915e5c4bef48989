// Settles the heights that a word, line or region cannot tell by itself, from text of the same size elsewhere.
#pragma once

#include "engine/layout/records/height_word.h"

namespace zelk {

// Where to look for such text, from near to far.
struct HeightScope {
  BK_WORD_LIST& line_words;
  const TEXT_LINE_LIST& region_lines;
  BK_WORD_LIST& region_words;
  const POLY_BASE_ILIST& regions;
  BK_WORD_LIST& page_words;
};

// Fills up the word's thin measures from the donor, which may be null. True when the word is then complete.
bool adopt_height_evidence(BK_WORD& word, const BK_WORD* donor);

// What no word of the same size can supply is made up from the usual proportions.
void resolve_word_heights(BK_WORD& word, const HeightScope& scope);

enum class HeightLevel { line, region, page, weak };

struct HeightSource {
  BK_WORD& word;
  HeightLevel level;
};

// The nearest well-measured word, whatever its size, with all three heights. A page without any gets a default word.
HeightSource find_height_source(const HeightScope& scope);

// Lines that were left with an x-height of 0 borrow one, and are marked for it.
void fill_missing_xheights(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words);

}  // namespace zelk
