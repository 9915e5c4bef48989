// The ground of each cell of the page's tables.
#pragma once

#include "engine/colour/foreground/colour_source.h"

namespace zelk {

// Measured when the source has indexes, otherwise black or white. The white cells of a white table get no colour, and
// any other table leaves its own colour to its cells.
void Table_cell_colors(const CForeground& source, CPage& page);

}  // namespace zelk
