// What is no text on a palette page, on a map of cells: `graphics` where there is ink or a placed image, `ruled_bit`
// along the ruling lines, frames and table edges that keep graphics apart.
#pragma once

#include <optional>
#include <span>

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/records/cell_map.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {

// Two bits have another meaning here. A ruled cell belongs to no graphic.
inline constexpr CellBit ruled_bit = CellBit::picture;
inline constexpr CellBit text_margin_bit = CellBit::text_area;

// `saved_zones` are those that the page had before its text was laid out.
CellMap build_pdf_zone_map(const POLY_BASE_LIST& tree, const CPage& page, const PIXELS& image,
                           std::span<const CZone> saved_zones);

// 1 in the cells where graphics may be found; nothing when that is everywhere.
std::optional<ValueMap> make_user_zone_mask(const CPage& page, I2COORD cells);

}  // namespace zelk
