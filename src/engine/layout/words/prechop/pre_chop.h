// The first segmentation of the page into characters, before there are words.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/words/prechop/prechop_scores.h"

namespace zelk {

// Fixes quotes, bullets and fractions, and chops and joins clumps: by the letters if there are any, else by their
// scores. `total` is the number of clumps, for the progress reports. Stops when the run is cancelled.
void pre_chop(int total, POLY_BASE_ILIST& regions, const LETTER_GRID& letters);

// Sets the region's join_fraction, chop_fraction and unit_width.
void finish_prechop_region(const PrechopCounts& counts, POLY_REGN& region);

}  // namespace zelk
