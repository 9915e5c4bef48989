// Finds the ruling lines among the outlines of a page and separates them from what they touch.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/geometry/region/rule_line.h"
#include "engine/layout/rules/cutter/crossing_line.h"
#include "engine/layout/rules/cutter/touchline_tunables.h"
#include "engine/layout/rules/line_modes.h"

namespace zelk {

class PIXELS;

// `outlines` are the children of a root, with their levels set. Strokes become outlines of their own, marked
// rule_piece, and ruling lines of the region around them; frames and grids become regions. The edges that were met are
// left in `crossing_lines`, whose segments may point to outlines that are gone. It and `given_lines` may be null.
void find_line_outlines(PIXELS& image, POLY_BASE_LIST& outlines, CrossingLines* crossing_lines, LineModes modes,
                        RULE_LINE_LIST* given_lines = nullptr, const THR_PARAM& limits = {});

}  // namespace zelk
