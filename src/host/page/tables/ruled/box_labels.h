// The labels beside the boxes of a form.
#pragma once

#include <vector>

#include "host/page/tables/unruled/text_pieces.h"

namespace zelk {

// A form may rule its boxes and leave the labels beside them in one tall cell. Cuts such a cell into the rows of the
// boxes, and what stands in its margin off these rows. A cell that was merged beside several rows stays whole. Cells
// and pieces are in page coordinates.
std::vector<CELL_INFO> cut_labels_beside_boxes(std::vector<CELL_INFO> cells, const Pieces& pieces);

}  // namespace zelk
