// Which of the page's columns a box belongs to.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

struct ColumnPlace {
  const POLY_REGN* column = nullptr;  // Null for none and for several.
  bool several = false;

  bool operator==(const ColumnPlace&) const = default;
};

// The column that holds the box, else the nearest one above or below it, or one beside it that continues that.
ColumnPlace column_of_box(const I2BOX& box, const POLY_BASE_LIST& columns);

bool overlaps_several_columns(const I2BOX& box, const POLY_BASE_LIST& columns);

// The box around two regions, less the margin within which their edges count as level.
I2BOX inner_union(const POLY_REGN& a, const POLY_REGN& b);

}  // namespace zelk
