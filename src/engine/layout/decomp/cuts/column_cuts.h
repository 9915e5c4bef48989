// Cuts text regions into columns and paragraphs along the blank bands of their block's cell map.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/rule_line.h"
#include "engine/layout/records/cell_map.h"
#include "engine/run/parse_flags.h"

namespace zelk {

struct ColumnCutOptions {
  bool single_column = false;  // No column gaps are sought.
  int fixed_gap = 0;           // Half the width of a column gap in pixels; 0 lets it follow the text size.
  ParseFlags flags = {};
};

// `regions` are as find_text_regions gives them. Those of horizontal text are replaced by their pieces, which are cut
// again in turn. The blank cells of each cut stop being text_area, and the cuts are added to `cuts`, in cells.
void decolumn_text_regions(POLY_BASE_LIST& regions, TTBK_INFO& maps, RULE_LINE_LIST& cuts,
                           const ColumnCutOptions& options);
// The same for the regions of vertical text.
void decolumn_vertical_text_regions(POLY_BASE_LIST& regions, TTBK_INFO& maps, RULE_LINE_LIST& cuts,
                                    const ColumnCutOptions& options);

}  // namespace zelk
