// The headings of a table that stand above its first row.
#pragma once

#include <span>

#include "host/page/tables/unruled/table_blocks.h"

namespace zelk {

// The heading of a column of figures may have several lines, and begin above those of the other columns.
void take_in_headings(TableBlock& table, const Pieces& free_pieces);

// White headings on a dark bar begin at its top and have as many lines as they need, so that the lowest line may belong
// to a single column. Together they fill them all.
void take_in_stacked_headings(TableBlock& table, Pieces& free_pieces);

// A heading over several columns may be the only one at its height, and so no row. The rule under it, which leaves out
// the first column, or the one that the table begins with shows that it belongs to the table.
void take_in_spanning_headings(TableBlock& table, Pieces& free_pieces, std::span<const RLINE> rules);

}  // namespace zelk
