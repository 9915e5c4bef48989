// Keeps those of the traced edges that really bound a column of text.
#pragma once

#include "engine/layout/textlines/grid/clump_grid.h"

namespace zelk {

// `slope` is the one that the lines share. Also deletes the clumps that a separator is made of.
void sift_alignments(BK_GRID& grid, double slope, Alignments& alignments);

}  // namespace zelk
