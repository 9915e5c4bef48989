// Tells each clump of a block what its neighbours make of it.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"

namespace zelk {

class PIXELS;

// Leaves bands, votes and repeat marks on the clumps, and moves dotted and dashed lines from them into their region's
// ruling lines. For Asian and Arabic text it first joins the fragments of characters, and for Asian text it then tells
// rows from columns; the result says whether it found vertical text. `force_asian` asks for the same on any page.
// The image is for debug pictures and may be null. A cancel deletes the clumps that were being worked on.
bool search_clump_neighbourhoods(const PIXELS* image, const GridSetup& setup, POLY_REGN& block, CLUMP_LIST& clumps,
                                 bool force_asian);

// Moves the clumps into the grid and gives them their bands and votes. Only those that may be letters vote; specks and
// dots take the votes around them. A cancel leaves the work unfinished, and clumps in the list.
void place_and_vote(EDGES_GRID& grid, CLUMP_LIST& clumps, ParseFlags flags);

}  // namespace zelk
