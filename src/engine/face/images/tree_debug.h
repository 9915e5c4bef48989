// Pictures of outlines on their page. The callers keep the switches.
#pragma once

#include <string_view>

#include "engine/geometry/outline/outline_node.h"
#include "host/services/debug_window.h"

namespace zelk {

// Text green and what lies inside it blue, what is kept out red, other outlines cyan, regions magenta.
void show_clumps_window(const PIXELS& image, const POLY_BASE_LIST& tree, std::string_view title = "clumps");
void show_outlines_of_list(const PIXELS& image, const POLY_BASE_ILIST& outlines, MW_COLOR colour,
                           std::string_view title);
// Each outline of the tree in the colour of its shape class.
void plot_by_shape(const POLY_BASE_LIST& tree, MANWIN& window);

}  // namespace zelk
