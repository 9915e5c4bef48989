// Tables that the structure tags of a PDF page describe. They need no rules.
#pragma once

namespace zelk {

class CPage;

// The engine reads each cell of a tagged table as a text zone, and adds a table zone behind them. This gives that zone
// its cells and their letters, fits it to them and to its rules, and deletes the cells' zones.
void gather_tagged_tables(CPage& page);

}  // namespace zelk
