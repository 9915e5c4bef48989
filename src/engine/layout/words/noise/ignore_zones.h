// The regions that a pass of blocking must leave alone.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Lists the ignore zones of the regions' tree in `ignore_zones`. Zones that are not to be read become ignore zones too,
// but join `other_regions`.
void move_ignore_zones_to_list(const POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions,
                               POLY_BASE_ILIST& ignore_zones);

// Undoes the latter: they leave the list, as noise.
void remove_ignore_zones_from_list(POLY_BASE_ILIST& regions);

}  // namespace zelk
