// Where a line meets a character, some of the clumps taken for its pieces are strokes of the character.
#pragma once

#include "engine/layout/rules/page_lines/line_grid.h"

namespace zelk {

// Takes the mark from such pieces, or gives it back. The lines must have their parts sorted and be filed in the cells.
void reexamine_line_pieces(LineGrid& grid, const I2BOX& block);

}  // namespace zelk
