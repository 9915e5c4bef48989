// The outlines of the bilevel image, from which the zones of a palette page take their glyphs.
#pragma once

#include "engine/geometry/region/region.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {

// The outermost black outlines of the page's bilevel image, cut free of ruling lines and taken out of the frames round
// them; flat ruling lines are among them. Empty when the page has no bilevel image other than `image`.
POLY_BASE_LIST make_bilevel_outline_tree(const PIXELS& image);

// Long and thin, as an underline or a blank to write on.
bool is_flat_outline(const POLY_BASE& outline);

// Moves the outlines whose centres lie in the region into it, each as a clump.
void collect_region_outlines_as_clumps(POLY_REGN& region, POLY_BASE_LIST& glyphs);

// Deletes the outlines in those cells of a table zone whose text is turned.
void delete_outlines_in_table_cells(const CZone& zone, POLY_BASE_LIST& glyphs);

}  // namespace zelk
