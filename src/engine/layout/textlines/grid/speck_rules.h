// Finds the horizontal rules in a clump grid, ruled or dotted, and deletes the specks that lie on them.
#pragma once

#include "engine/layout/textlines/grid/clump_grid.h"

namespace zelk {

// Marks the cells that the ruling lines of the regions and of their ancestors pass through.
void mark_ruling_lines(BK_GRID& grid, const POLY_BASE_ILIST& regions);
// Marks the cells that hold a flat row of specks clear of any letter.
void mark_speck_rules(BK_GRID& grid);

DLIST<BrokenRule> build_rule_lines(BK_GRID& grid);
void erase_rule_specks(BK_GRID& grid, const BrokenRule& rule);

}  // namespace zelk
