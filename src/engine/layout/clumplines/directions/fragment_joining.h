// Puts together the separate strokes and dots of Asian and Arabic characters.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

// A clump takes over the outlines of those that it absorbs, which are deleted. All votes are reset.
void join_fragments(const GridSetup& setup, CLUMP_LIST& clumps);

}  // namespace zelk
