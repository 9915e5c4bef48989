// A point that touches its neighbour, or stands close under it, may be taken for a part of it: "83,261.48" would be
// read as "83,26148", and "ian.ford@" as "ianford@".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Parts such a point from the letter or the 1 that it was read with.
void restore_lost_points(const POLY_BASE_ILIST& regions);

// Parts the dot of the Catalan "l·l" from the letter before it: "instal·lació" would be read as "instaLlació".
void restore_catalan_dots(const POLY_BASE_ILIST& regions);

}  // namespace zelk
