// The ways of measuring the words of one line. Each appends a record per word to the line's `words`.
#pragma once

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/sublines/height_resolution.h"
#include "engine/model/word/word_break.h"

namespace zelk {

// Follows the baseboxes of a region's lines through its word breaks.
class WordBreakFinder {
 public:
  explicit WordBreakFinder(POLY_REGN& region) : current_(region.wordbrks.front()) {}

  // The search starts at the break that was last found. Null, and a warning in the log, when there is none.
  WORDBRK* find(const BASEBOX& glyph);

 private:
  WORDBRK* current_;
};

struct LineToMeasure {
  // The heights to expect: those of the line if it is long enough to be trusted, else the region's or the page's.
  const BK_WORD* expected_heights(int glyph_count) const;

  BK_LINE& line;
  const BK_REGN& region;
  HeightScope scope;
  WordBreakFinder& breaks;
};

// Parts the line into stretches that each fit one of the sizes known on the page.
void word_xheights_by_segments(const LineToMeasure& target);
// Adjusts the line's heights to each word's own tops.
void word_xheights_simple(const LineToMeasure& target);
// Measures each word alone, and keeps the result where that fits clearly better than any known size. Goes by the
// glyphs that were read with confidence, or by all and then adjusts the result to the word's tops.
void word_xheights_by_histograms(const LineToMeasure& target, bool confident_only);

}  // namespace zelk
