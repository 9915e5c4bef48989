// Joins text regions whose boxes overlap and whose lines run into each other.
#pragma once

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Answers the number of joins.
int join_by_overlap(const TidyPage& page);

// The narrowest gap between lines of the two that stand in one row, negative for an overlap. Without such lines, the
// gap (at least 0) between those that come nearest to it; max_coordinate when there are none at all.
int overlap_gap(const POLY_REGN& a, const POLY_REGN& b);

}  // namespace zelk
