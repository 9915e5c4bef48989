// Turns straight chains of repeats into dotted and dashed ruling lines.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

class MANWIN;
class RULE_LINE;

// Each line goes to the region that holds its outlines. Its clumps are no longer live, and go when the grid releases
// them. The repeats must have been marked.
void find_dotted_lines(EDGES_GRID& grid, ParseFlags flags);

// Retype a line as an underline if text stands right above it, or as running through text if text lies along it.
void mark_dotted_line_over_text(EDGES_GRID& grid, MANWIN* debug, RULE_LINE& line);
void mark_dotted_line_beside_text(EDGES_GRID& grid, MANWIN* debug, RULE_LINE& line);

// The first of these, for the horizontal lines among the block's text.
void check_block_dotted_lines(POLY_REGN& block, EDGES_GRID& grid);

}  // namespace zelk
