// Small operations that the stages on zones, frames and lines share.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// Gives each table zone without a colour that of the region which covers nearly all of it. The palette may be null.
void set_tablezone_colors(CPage& page, const POLY_BASE_LIST& regions, const Palette* palette);

}  // namespace zelk
