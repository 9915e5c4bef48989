// Drawing outlines of any kind into debug pictures.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/services/debug_window.h"

namespace zelk {

void plot_polygon(const POLY_BASE& outline, MANWIN& window, MW_COLOR colour);
// With its subtree.
void plot_full_polygon(const POLY_BASE& outline, MANWIN& window, MW_COLOR colour);
// With its subtree, each level in the next colour.
void plot_rainbow_polygon(const POLY_BASE& outline, MANWIN& window, MW_COLOR colour);

}  // namespace zelk
