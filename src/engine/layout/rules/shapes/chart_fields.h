// The boxes of a flow chart hang together by their arrows.
#pragma once

#include <vector>

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

struct ChartField {
  POLY_STEP* opening;  // Of the chart's outline.
  I2BOX box;           // Of the opening or, where an arrow only goes round some words, of these.
};

// What stands in the openings of the outline, if that is a chart; else none. Were rules cut out of a chart, its round
// and slanting strokes would be left among the words, and be read as letters.
std::vector<ChartField> chart_fields(POLY_STEP& outline, int dpi);

}  // namespace zelk
