// Pictures of the pieces that graphics fall into, each drawn only while its switch is set.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

void show_split_graphic(const POLY_BASE_LIST& pieces);
void show_graphic_bands(const POLY_REGN& graphic);
void show_graphic_pieces(const POLY_BASE_LIST& pieces);

// A break point that names the region by its corner.
void break_at_region(const char* title, const POLY_REGN& region);

}  // namespace zelk
