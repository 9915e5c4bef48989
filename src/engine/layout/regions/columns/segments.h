// Cuts the text lines into the segments that columns are made of. A segment is a run of clumps without a wide gap,
// with the skew of the page taken out of its x.
#pragma once

#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"
#include "host/base/column.h"

namespace zelk {

// Each set of segments is sorted by top.
struct ColumnSegments {
  std::vector<std::vector<COLUMN>> aligned_blocks;  // Paragraphs, each of which makes its own columns.
  std::vector<COLUMN> floating;                     // Of headings, lone lines and insets.
  std::vector<COLUMN> normal;
  std::vector<I2BOX> overlap_boxes;  // Of the larger regions that overlap another, sorted by bottom.
  std::vector<TEXT_LINE*> lines;     // All of the page, by top and then from left to right.
};

// Moves the floating regions, and after them the aligned blocks, to the end of `page.text`.
ColumnSegments collect_column_segments(const TidyPage& page);

// Appends them. The text of a table has none.
void make_region_segments(const POLY_REGN& region, int dpi, double skew, std::vector<COLUMN>& segments);

}  // namespace zelk
