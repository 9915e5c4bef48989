// Finds ruled tables, and the cells that their letters lie in.
#pragma once

#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// Makes a table zone of each user zone of that type and, unless the descriptor expects none, of each grid among the
// page's lines that holds text. A frame, a chart or the rules between the columns of a page are no table.
// With `turned_cells`, a cell of sideways text is marked as such, and is then not read.
RECERR FindGriddedTables(CPage& page, PageDescriptor descriptor, bool turned_cells);

// Gives cells to the table zones that have none yet, and their cell numbers to the letters of all table zones. Lines of
// text are broken where they pass into another cell, and those of a cell are put in reading order, as are the zones of
// the tables that were found. Unless `grids_only`, white gaps make cells as rules do: they part the columns of a table
// that has no rules for them, and the rows within a tall ruled one.
RECERR TableParse(CPage& page, bool grids_only);

// The same dealing for the one table zone with that index, whose cells are settled.
void deal_out_letters(CLetterCont& letters, int index, const CZone& zone);

// `cells` are in page coordinates.
CTable table_of(std::vector<CELL_INFO> cells, const tagRECT& area);
// The table of a zone, from the page's lines within it.
CTable ruled_table_in(const CPage& page, const tagRECT& area);

}  // namespace zelk
