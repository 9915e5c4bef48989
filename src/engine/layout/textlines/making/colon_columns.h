#pragma once

#include "engine/geometry/region/region.h"

namespace zelk {

// The colons between labels and values can be a region of their own. Without a letter beside it, each dot would become
// a line, and the values would not be found on the lines of their labels.
void join_colons_of_column(POLY_REGN& region, int resolution);

}  // namespace zelk
