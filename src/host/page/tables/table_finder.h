// Finds ruled tables, and the cells that their letters lie in.
#pragma once

#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// Makes a table zone of each user zone of that type and, unless the descriptor expects none, of each grid among the
// page's lines that holds text. A frame, a chart or the rules between the columns of a page are no table.
// No cell is taken for sideways text, whatever `turned_cells` says: this host has no engine that would read it.
RECERR FindGriddedTables(CPage& page, PageDescriptor descriptor, bool turned_cells);

// Gives cells to the table zones that have none yet, and their cell numbers to the letters of all table zones. Lines of
// text are broken where they pass into another cell, and those of a cell are put in reading order, as are the zones of
// the tables that were found. Only rules make cells here, so `grids_only` changes nothing.
RECERR TableParse(CPage& page, bool grids_only);

// The table of a zone, from the page's lines within it.
CTable ruled_table_in(const CPage& page, const tagRECT& area);

}  // namespace zelk
