// Prints the outline tree to standard output, for debugging.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Prints nothing unless the tunable _print_outline_tree_count says how many nodes of each list to show.
void print_outline_tree(const char* title, const POLY_BASE_LIST& tree);

}  // namespace zelk
