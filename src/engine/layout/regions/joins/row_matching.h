// Judges whether the lines of two regions that stand side by side are the same rows of text.
#pragma once

#include "engine/layout/records/region_record.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// What is known of the pair beforehand.
struct PairCircumstances {
  bool single_column = false;     // The page has no columns side by side.
  bool header_or_footer = false;  // Both are.
  bool linked = false;            // Ruling lines tie their rows together.
};

// Most lines of `region` go on in a line of `neighbour`, and not too far away. Marks lone symbols on the way.
bool rows_match(POLY_REGN& region, POLY_REGN& neighbour, const PairCircumstances& pair, const TidyPage& page);

// The looser test for the parts of a table: two thirds of the lines of `a` that have `b` beside them find a baseline.
bool region_lines_agree(const POLY_REGN& a, const POLY_REGN& b, double skew);

// True for a line that is one small blob or dash. Flags the clump as a lone mark and gives the line a default x-height
// if it has none.
bool mark_lone_symbol_line(POLY_REGN& region, BK_LINE& line, int dpi);

// The mean gap between its words, a little underestimated; 0 for a single word.
int line_word_gap(const TEXT_LINE& line, int dpi);

}  // namespace zelk
