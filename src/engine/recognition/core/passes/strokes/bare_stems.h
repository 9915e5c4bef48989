// A scan loses the hairlines of thin type at 7 to 9 points. Of a 4 it leaves the stem alone, which looks like what is
// left of a 1: "(1,384.00)" would be read as "(1,381.00)".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Tells such stems apart by their places. Figures in a table are all equally wide. The stem of a 1 stands in the middle
// of its cell, that of a 4 further to the right. What else such a figure was taken for is put right as well: a hyphen
// and a 1, an "A" with the point before, an S for an 8.
void tell_stems_of_fours(const POLY_BASE_ILIST& regions);

}  // namespace zelk
