// What lies outside the user's zones is painted over before a palette page is traced, so the paper inside a zone of
// several rectangles comes out as a patch of that shape. It would pass for a graphic.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;

// Dissolves such patches of the automatic zones into the first root.
void apply_polygon_user_zones(POLY_BASE_LIST& tree, const CPage& page, int background_colour);

}  // namespace zelk
