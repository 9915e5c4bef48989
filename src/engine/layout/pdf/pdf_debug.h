// Pictures of the layout of a palette page, each behind its switch. None of them changes anything.
#pragma once

#include "engine/layout/records/cell_map.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {

void show_palette_page(const PIXELS& image);
void show_zone_map(const CellMap& map);
void show_colour_bands(CImage& bands);
void show_table_zones(const CPage& page, std::span<const CZone> zones);
void show_outline_union(const PIXELS& filled);

}  // namespace zelk
