// Revises the first kinds of a block's clumps by the cells around them.
#pragma once

#include "engine/layout/records/cell_map.h"
#include "engine/model/model_fwd.h"

namespace zelk {

// Joins the pieces of broken upright separators, one or two cells wide, into solid picture.
void extrapolate_seps(CellMap& map);

// Text, undecided or noise. `vertical_page`: the page may hold vertical text. `lenient`: text beside it is enough.
MAP_TYPE vote_small_clump(const CLUMP& clump, const CellMap& map, bool vertical_page, bool lenient);

// Small noise among text, such as punctuation, becomes text.
void decide_small_noise(CLUMP_LIST& clumps, TTBK_INFO& maps, bool vertical_page);
// Text that is drowned in noise becomes noise.
void decide_text(int dpi, CLUMP_LIST& clumps, TTBK_INFO& maps);
// Votes on the undecided clumps until no more of them can be settled.
void decide_whole_maybes(CLUMP_LIST& clumps, TTBK_INFO& maps, bool vertical_page, bool prepared_tree);

// On a PDF page with a text layer, after the spreading: what lies wholly in a text area is text, the rest graphics.
void decide_maybes_PDF(CLUMP_LIST& clumps, TTBK_INFO& maps);

}  // namespace zelk
