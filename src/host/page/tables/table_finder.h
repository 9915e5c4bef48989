// Finds tables and the cells that their letters lie in.
#pragma once

#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// Makes a table zone of each grid among the page's lines. With `turned_cells` it also looks for sideways text in them.
RECERR FindGriddedTables(CPage& page, PageDescriptor descriptor, bool turned_cells);

// Settles the cells of the table zones, and gives their letters the cell numbers.
RECERR TableParse(CPage& page, bool grids_only);

}  // namespace zelk
