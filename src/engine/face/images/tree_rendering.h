// Draws the outlines of a tree, chosen by the marks of tree_walkers.h, into a 1-bit image at their page positions.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CImage;
class PIXELS;

// These three need a clear image.
// All but what is kept out.
void render_unflagged_outline_contours(const POLY_BASE_LIST& tree, PIXELS& image);
// Each outermost text outline with everything inside it.
void render_flagged_outline_mask(const POLY_BASE_LIST& tree, PIXELS& image);
// The same, but a listed outline that is also kept out is not drawn itself.
void draw_filled_outline_list(const POLY_BASE_ILIST& outlines, PIXELS& image);

// Add the outlines that are kept out to what the image shows, with their holes left open.
void paint_flagged_outlines(CImage& target, const POLY_BASE_LIST& tree);
void or_flagged_list_outlines(CImage& target, const POLY_BASE_ILIST& outlines);

}  // namespace zelk
