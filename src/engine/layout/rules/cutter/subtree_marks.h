// Lets the pieces of a cut outline adopt what lay inside it.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Sets the working mark on the outlines and on everything inside them.
void mark_subtree(POLY_BASE_LIST& outlines);
// Each marked outline, the innermost first, takes the candidates that lie inside it as its children.
void reparent_marked(POLY_BASE_LIST& outlines, POLY_BASE_LIST& candidates);

// List orders by the left edge.
inline int compare_left_ascending(const POLY_BASE& a, const POLY_BASE& b) { return a.box.left - b.box.left; }
inline int compare_left_descending(const POLY_BASE& a, const POLY_BASE& b) { return b.box.left - a.box.left; }

}  // namespace zelk
