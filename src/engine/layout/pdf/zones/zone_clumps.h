// The regions that stand for the OCR zones of a palette page.
#pragma once

#include "engine/geometry/region/region.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {

class CLASSAPI;

// Makes a table of the grid that was traced at the zone, or adds one. Null when the zone lies off the page.
POLY_REGN* make_table_region(const CZone& zone, POLY_BASE_LIST& tree);

// Adds a region for each OCR zone, with clumps for the glyphs that lie in it. All zones but tables are linked to
// theirs.
void make_zone_regions(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST& glyphs, const PIXELS& image);

// Gives every clump of the tree a first reading and the verdict of its neighbours. The classifier may be null.
void classify_region_clumps(POLY_BASE_LIST& tree, CLASSAPI* classifier, const PIXELS& image);

}  // namespace zelk
