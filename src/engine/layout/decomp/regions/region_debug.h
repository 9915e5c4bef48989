// Pictures of outlines that were traced from a map. `size` is that of the map.
#pragma once

#include <string_view>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Draws the children of the tree's first node.
void show_first_level_outlines(I2COORD size, std::string_view title, const POLY_BASE_LIST& tree);
// Draws the node and everything below it, coloured by the marks of line removal.
void show_outline_tree_window(I2COORD size, std::string_view title, const POLY_BASE& node);

}  // namespace zelk
