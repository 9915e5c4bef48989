// The headings of a table's columns, which may have several lines and several levels.
#pragma once

#include <span>
#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

// How many of a table's lines, from the top, are headings; 0 when that does not show. `gutters` part its columns.
std::size_t count_headings(std::span<const Pieces> lines, std::span<const int> gutters, std::span<const RLINE> rules);

// Cells that tile `area`, in page coordinates. A heading that wraps is one cell. One that stands over the headings of
// several columns spans them all, and a column that has none above its own reaches up beside it. `lines` are those of
// the table, of which the first `count` are headings.
std::vector<CELL_INFO> heading_cells(std::span<const Pieces> lines, std::size_t count, const tagRECT& area,
                                     std::span<const int> gutters, std::span<const RLINE> rules);

}  // namespace zelk
