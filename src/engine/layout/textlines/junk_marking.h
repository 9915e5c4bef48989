// Judges the text regions by their loose clumps, before lines are made of them.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLUMP;

// Sets `non_junk` and `reliable_fraction`, and makes the region's BK_REGN if it has none.
void set_non_junk(POLY_BASE_ILIST& text_regions, bool textual_pdf);

// Smooths the outlines of regions in which many clumps are ragged or riddled with holes.
void clean_noisy_region_outlines(POLY_BASE_ILIST& text_regions);

// Read as a character that noise and turned text are seldom taken for.
bool has_reliable_choice(const CLUMP& clump);

}  // namespace zelk
