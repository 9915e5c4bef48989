// Hands the blocked text lines over to recognition.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLASSAPI;

// Finds the seams along which the clumps of the lines might be cut, and cuts those that plainly hold several
// characters. Reports progress from 10 to 50 and stops when the run is cancelled. The classifier may be null.
void vectchop_clumps(POLY_BASE_ILIST& text_regions, CLASSAPI* classifier);

// Moves the clumps from the lines to the front of their region's list, each line closed by a space, and chains their
// candidates.
void setup_core_structures(POLY_BASE_ILIST& text_regions);
// The same for text that is to stand as blocking read it: the first choices are marked optimal.
void setup_core_structures_opt(POLY_BASE_ILIST& text_regions);

int count_line_clumps(const POLY_BASE_ILIST& text_regions);
// Sets each region's `char_count`.
void count_region_clumps(POLY_BASE_ILIST& text_regions);

}  // namespace zelk
