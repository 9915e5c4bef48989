// From ruled lines to the cells that they enclose.
#pragma once

#include <span>
#include <vector>

#include "host/page/cell.h"
#include "host/page/rule_line.h"

namespace zelk {

// Lines that hang together, and the box around their ink.
struct RuleNet {
  std::vector<RLINE> lines;
  tagRECT bounds;
};

tagRECT ink_box(const RLINE& line);

// Only nets with lines of both directions. A single line that runs on beyond the others, such as the rule under a page
// heading, does not widen the bounds.
std::vector<RuleNet> find_rule_nets(std::span<const RLINE> lines, int dpi);

// Cells that tile `area`, in page coordinates. The edges of the area are boundaries, ruled or not; a cell spans the
// boundaries that are not ruled where it crosses them.
std::vector<CELL_INFO> cells_between(std::span<const RLINE> lines, const tagRECT& area, int dpi);

}  // namespace zelk
