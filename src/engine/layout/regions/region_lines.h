// Finds lines within a region.
#pragma once

#include "engine/geometry/region/text_line.h"

namespace zelk {

// The highest of the lines whose bands the clump covers. Null when there is none, or the clump lies beyond its end.
TEXT_LINE* find_textline_for_clump(const CLUMP& clump, TEXT_LINE_LIST& lines);

}  // namespace zelk
