// The text lines of a batch, as stretches of its entries.
#pragma once

#include <span>
#include <vector>

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

struct BatchLine {
  int first = 0;
  int end = 0;
  bool starts_block = false;
};

// The lines that have letters, in order.
std::vector<BatchLine> batch_lines(PageAnalysis& analysis);

// The number of entries from `start` to the end of its line. With `join_rules`, a line of nothing but dashes below it
// counts with it, as far as that fits the page's longest line.
int line_extent(int start, bool join_rules, PageAnalysis& analysis);

struct LineSkip {
  int entries = 0;  // up to the start of the next line
  bool passed_block_end = false;
};
// With `reject_underscores`, a line of underscores that opens a block is made rejects.
LineSkip line_skip(std::span<GalleyLetter> letters, int start, bool reject_underscores = false);

// The number of entries in the line after the line end at `position` when all are dashes or underscores, else 0.
int count_rule_line_dashes(std::span<const GalleyLetter> letters, int position);
// Either holds that line out, joined to the one before by a reject, or makes its letters rejects.
void mark_rule_line(std::span<GalleyLetter> letters, int position, bool hold);

}  // namespace zelk::style
