// The modes of the projection engine that look for the shortest way from the white below the ink to the white above.
#pragma once

#include "engine/recognition/chop/projection/projection_engine.h"

namespace zelk {

std::optional<ProjectionCut> nearest_slanted_cut(const segment_struct& segment, int count);
std::optional<ProjectionCut> narrowest_gap_cut(const segment_struct& segment, int count);

// Whether erasing the line leaves the ink in exactly two groups, each a body with any dots or accents of its own.
bool splits_in_two(const segment_struct& segment, const ProjectionCut& cut);

}  // namespace zelk
