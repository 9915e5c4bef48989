// Cuts the ruling lines of one direction out of one outline.
#pragma once

#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

struct CutOrder {
  int direction = EAST;  // of the first edge of each line: EAST or NORTH
  bool half_length = false;
};

// `edges` are what the cutter found on the outline; those dealt with move to the search's crossing lines. Answers the
// number of lines made. The outline then has no children, and the caller is to replace it by `pieces` and by what
// was added to `results`. With 0, there was no line or the cut was not believable, and the outline is as it was.
int check_line_removal_failure(const LineSearch& search, CutOrder order, POLY_STEP& outline, CrossingLines& edges,
                               POLY_BASE_LIST& pieces, RemovalResults& results);

}  // namespace zelk
