// Judges the alignment of lines that need not be those of one region.
#pragma once

#include <span>

#include "engine/geometry/region/region_types.h"
#include "host/base/box.h"

namespace zelk {

class BK_LINE;

// The lines run from top to bottom within `box`. Those lower than `small_limit` are passed over.
JUSTIFICATION justification_of_lines(std::span<BK_LINE* const> lines, const I2BOX& box, int small_limit);

}  // namespace zelk
