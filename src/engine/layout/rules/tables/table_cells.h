// Finds the cells that the ruling lines of one outline enclose, and the table around them.
#pragma once

#include <memory>

#include "engine/geometry/region/region.h"
#include "engine/layout/rules/line_modes.h"

namespace zelk {

// The regions have no parent and no contents yet.
struct RuledCells {
  DLIST<POLY_REGN> cells;
  std::unique_ptr<POLY_REGN> table;  // null for a lone cell, and for cells without a frame around them all
};

// Lines that bound a cell become borders; when too few do there are no cells, and all become free rules. Corners are
// kept inside `box`. With `rounded_corners`, the lines may stop short of them.
RuledCells make_table_cells(const I2BOX& box, RULE_LINE_LIST& rules, bool rounded_corners, int dpi, LineModes modes);

// Of the line through a0 and a1 with that through b0 and b1; not finite when they are parallel.
F4COORD line_intersection(F4COORD a0, F4COORD a1, F4COORD b0, F4COORD b1);

// A cell's border has the colour and the polarity of the line's first member, if it has one.
void take_border_colour(POLY_REGN& cell, const RULE_LINE& line);

}  // namespace zelk
