// Turns the zones that stand on a page before its decomposition into regions.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// Puts the whole tree under one page-sized region, even if there are no zones. Text zones that decomposition will make
// anew are deleted; user zones that it will not read become OCR zones. The colour regions and the palette may be null.
void add_user_and_grid_zones(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST* colour_regions,
                             PageDescriptor descriptor, bool around_existing_zones, const Palette* palette);

// These two are for callers of the library.
//
// On a page that is read by its user zones alone, covers all the rest with ignored OCR zones.
void fill_page_outside_user_zones(CPage& page);

// Unless the page has a colour, gives the zones that have none white, or black if inverted. Answers the page's colour.
Colour set_missing_zone_colours(CPage& page);

// Deletes the table zones that lie inside a graphic.
void validate_gridded_tables(CPage& page, const POLY_BASE_ILIST& regions);

}  // namespace zelk
