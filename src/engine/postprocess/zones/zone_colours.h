// Gives zones the colours of what they lie on.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"

namespace zelk {

// Gives each table zone without a colour that of the region which covers nearly all of it. The palette may be null.
void set_tablezone_colors(CPage& page, const POLY_BASE_LIST& regions, const Palette* palette);

// Grey without a palette; no_colour for what is no palette index.
Colour color_from_index(const Palette* palette, int index);

// The text zones without a colour that reach into `rect` become white, or else black.
void color_zones_in_rect(const tagRECT& rect, CPage& page, bool white);

}  // namespace zelk
