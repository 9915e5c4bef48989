// Finds the ruling lines among the outlines of a page and separates them from what they touch.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/rule_line.h"
#include "engine/layout/lines/cutter/touchline_tunables.h"

namespace zelk {

class CROSSING_LINE;
class PIXELS;

enum class LineMode {
  horizontal_only = 1,
  vertical_only = 2,
  forced = 3,   // also outlines that are too compact for lines
  palette = 4,  // the outlines are those of colours
  ignore_regions = 5,
  pdf_underline = 6,
  spare_characters = 7,  // a small compact outline is never a line
  on_given_lines = 9,
  black_only = 10,
  holes_only = 11,
  spare_short_dashes = 12,
};
using LineModes = Flags<LineMode>;

// `outlines` are the children of a root. `crossing_lines` and `given_lines` may be null.
void find_line_outlines(PIXELS& image, POLY_BASE_LIST& outlines, DLIST<CROSSING_LINE>* crossing_lines, LineModes modes,
                        RULE_LINE_LIST* given_lines = nullptr, const THR_PARAM& limits = {});

}  // namespace zelk
