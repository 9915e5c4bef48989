// Splits regions, for a while, into groups of lines that may each have a pitch of their own.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void split_regions_for_pitch(POLY_BASE_ILIST& regions, POLY_BASE_ILIST& groups);
void remerge_pitch_split_regions(POLY_BASE_ILIST& regions, POLY_BASE_ILIST& groups);

}  // namespace zelk
