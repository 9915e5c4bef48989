// On a colour page, line removal leaves outlines that merely frame others, such as the ring inside a cell's border.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Deletes those in and below the list, whose members must have a parent, and gives their children to their parents.
void reparent_line_children(POLY_BASE_LIST& outlines);

// The children go to the front of the parent's list; the outline itself stays.
void move_children_to_parent(POLY_BASE& outline);

// Whether the outline is the inside of the frame or cell that is its parent, to about the width of the border.
bool fits_cell_interior(const POLY_BASE& outline);

}  // namespace zelk
