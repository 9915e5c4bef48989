// Tidies rectangles that come in chains (see rect_algebra.h), treating each chain as one shape.
#pragma once

#include <span>
#include <vector>

#include "engine/geometry/rects/rect_algebra.h"

namespace zelk {

// Like merge_rect_list, but a flat rectangle is only supported by its neighbours in its own chain.
std::vector<tagRECT> prune_rect_chains(std::span<const tagRECT> rects, const SliverLimits& limits);

// Bridges small vertical gaps between chains, evens out the steps in their sides as far as the obstacles and the
// other chains allow, and drops the chains that stay small. Resolutions are in dots per inch.
std::vector<tagRECT> join_rect_chains(std::span<const tagRECT> rects, std::span<const tagRECT> obstacles,
                                      int x_resolution, int y_resolution);

}  // namespace zelk
