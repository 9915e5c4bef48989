// Simplifies text areas that fork or join: a U, a closed loop, an upturned U. Where the arms are short for the size of
// their text and nothing lies between them, the space is filled. Long arms are cut off at their narrowest place.
#pragma once

#include <vector>

#include "engine/geometry/region/rule_line.h"
#include "engine/layout/records/cell_map.h"

namespace zelk {

// The cells x0 <= x < x1 of one row.
struct CUT_RUN {
  int x0 = 0;
  int x1 = 0;
  int row = 0;

  bool operator==(const CUT_RUN&) const = default;
};
using CUT_RUN_LIST = std::vector<CUT_RUN>;

// The areas are the cells with any of the `mask` bits; cut cells lose them all. `column_cuts` are in cells and come
// back unchanged. With `turned`, vertical text is cleaned up apart from the rest, in its own direction. Answers the
// cuts made in horizontal text.
CUT_RUN_LIST cleanup_u_shaped_regions(TTBK_INFO& maps, RULE_LINE_LIST& column_cuts, Cell mask, bool turned);

}  // namespace zelk
