// A simpler way to find columns than estimate_column_regions: each grows from a text region that is nearly as wide as
// the page.
#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// Appends to `columns`, and merges those that lie above one another.
void estimate_columns(int page_width, POLY_BASE_ILIST& text, POLY_BASE_LIST& columns, const POLY_BASE_ILIST& other);

// Hangs each column under the deepest region that holds it, with the regions inside it as its children. One that no
// region holds is deleted.
void move_columns_to_tree(POLY_BASE_LIST& columns, POLY_BASE_LIST& tree);

// The nearest column under `box`. Null if there is none, or if two stand side by side there.
POLY_REGN* find_column_below(POLY_BASE_LIST& columns, const POLY_REGN& column, const I2BOX& box);

}  // namespace zelk
