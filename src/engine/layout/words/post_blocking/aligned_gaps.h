// Marks as wide_space the spaces that line up with gaps in the lines above and below, as between the columns of a
// table. The regions must have been broken into words.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void mark_aligned_gap_spaces(POLY_BASE_ILIST& regions);
// A simpler test, which only asks whether the neighbouring lines have ink there.
void mark_aligned_gap_spaces_simple(POLY_BASE_ILIST& regions);

}  // namespace zelk
