// Keeps the shapes of the page's zones in step with the letters that were read in them.
#pragma once

#include "host/services/errors.h"

namespace zelk {

class CPage;

// Draws each text zone tight around its letters. Refuses a page without zones or with more than 4096.
RECERR adjust_zone_coordinates(CPage& page);

// Deletes the zones that have no rectangles, and cuts each overlap out of the zone that has no letters in it. Stops
// with zone_conflict where that would lose letters.
RECERR separate_overlapping_zones(CPage& page);

}  // namespace zelk
