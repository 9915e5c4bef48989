// Draws the outlines of a tree, chosen by the marks of tree_walkers.h, into a 1-bit image at their page positions.
#pragma once

#include "engine/colour/mrc/tree_walkers.h"
#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CImage;
class PIXELS;
class POLY_VECT;

// Contours only, for fill_contour_image: of what is kept out, of all the rest, and of the pieces of the regions' rules.
void put_flagged_step_contours(const POLY_BASE_LIST& tree, PIXELS& image);
void put_unflagged_step_contours(const POLY_BASE_LIST& tree, PIXELS& image);
void put_rule_line_members(const POLY_BASE_LIST& tree, PIXELS& image);

// These four need a clear image.
// All but what is kept out.
void render_unflagged_outline_contours(const POLY_BASE_LIST& tree, PIXELS& image);
// Each outermost text outline with everything inside it.
void render_flagged_outline_mask(const POLY_BASE_LIST& tree, PIXELS& image);
// The same, but a listed outline that is also kept out is not drawn itself.
void draw_filled_outline_list(const POLY_BASE_ILIST& outlines, PIXELS& image);
// Each listed outline whatever its marks, without what lies in its holes.
void put_outlines_with_holes(const POLY_BASE_ILIST& outlines, PIXELS& image);

// Add the outlines that are kept out to what the image shows, with their holes left open.
void paint_flagged_outlines(CImage& target, const POLY_BASE_LIST& tree);
void or_flagged_list_outlines(CImage& target, const POLY_BASE_ILIST& outlines);

// Draws the listed text outlines into a clear selector, and with several selectors those that are kept out too.
void build_selector_image(const POLY_BASE_ILIST& outlines, CImage& selector);

// Whether nine tenths of the polygon are ink, or nine tenths paper.
bool is_uniform_area(const POLY_VECT& polygon, const CImage& image);

}  // namespace zelk
