// Marks the outlines that are drawings, and the security patterns of envelopes: large black boxes riddled with holes.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Sets or clears the graphics flag in the subtree, whose levels must be set. Answers the node's graphics mass: the
// area of a drawing less that of the text inside it; not positive for anything else.
int find_graphics_in_outline_tree(POLY_BASE& node, int dpi);

bool is_envelope_noise_graphics_outline(const POLY_BASE& outline, int dpi);
bool is_marked_envelope_noise_graphics_outline(const POLY_BASE& outline);

// Whether the outline is a solid box around such a pattern in white. The pattern is then marked.
bool is_inv_envelope_noise_box_parent_graphics_outline(POLY_BASE& outline, int dpi);

}  // namespace zelk
