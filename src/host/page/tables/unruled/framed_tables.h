// Tables that stand between rules of one length, as those of reports do.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/cells/text_grid.h"

namespace zelk {

// The lines of each table that has a rule above its headings, one below them and one at its end, and no other table's
// text in between. Whether their columns are those of a table is left to the caller.
std::vector<std::vector<PieceLine>> find_framed_blocks(const Pieces& pieces, std::span<const RLINE> rules);

}  // namespace zelk
