// What may stand between two text regions that lie side by side and keep them apart.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// A vertical rule passes between them within their common rows.
bool rule_crosses_gap(const POLY_REGN& left, const POLY_REGN& right);

// The lower of the two is nearer to a graphic or zone than to the other, and so more likely its label. `gap` is the
// distance between the two.
bool belongs_to_other_region(const POLY_REGN& a, const POLY_REGN& b, int gap, const POLY_BASE_ILIST& other);

// A non-text region fills the gap, or holds just one of the two within its drawing.
bool graphic_in_gap(const POLY_REGN& a, const POLY_REGN& b, const TidyPage& page);

// The parent of `region` has something tall between the two.
bool content_in_gap(const POLY_REGN& region, const POLY_REGN& neighbour);

}  // namespace zelk
