// The height of each subtree of the outline tree.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Sets the levels of the node and of all below it, and answers the node's height: 0 for a leaf.
int setup_levels(POLY_BASE& node);

}  // namespace zelk
