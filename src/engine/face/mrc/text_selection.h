// Decides, outline by outline, what of a bilevel page is text for the MRC selector. The marks are those of
// tree_walkers.h.
#pragma once

#include "engine/face/page_engine.h"

namespace zelk {

// The page's outlines, with its ruling lines cut free and kept out.
POLY_BASE_LIST trace_with_rules(PIXELS& image);

// For a page of which nothing is known: fills the empty `regions` and marks the outlines of the text regions.
RECERR build_selector_parallel(const CImage& bilevel, PageRegions& regions);

// Takes the text mark off the outlines that the page's recognised letters do not account for.
void match_outlines_to_page_letters(const CPage& page, int dpi, POLY_BASE_LIST& tree);

}  // namespace zelk
