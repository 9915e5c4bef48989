// Splits regions, for a while, into groups of lines that may each have a pitch of their own.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/base/threshold.h"

namespace zelk {

// Finds a pitch for each size of text, not for each region.
inline BOOL_THRESHOLD blocking_pitch_by_groups{"blocking_pitch_by_groups", false};

// Lists each region, which keeps its leading lines, followed by a new region for each change in the size of its type.
// Those are in no tree, and only remerge_pitch_split_regions deletes them.
void split_regions_for_pitch(POLY_BASE_ILIST& regions, POLY_BASE_ILIST& groups);
void remerge_pitch_split_regions(POLY_BASE_ILIST& regions, POLY_BASE_ILIST& groups);

}  // namespace zelk
