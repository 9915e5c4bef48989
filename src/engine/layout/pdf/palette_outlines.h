// Tells the background and the patterns of a palette page from its other outlines.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PIXELS;

// A palette index, or no_outline_color.
int find_page_background_color(const PIXELS& image);
void set_page_color(POLY_BASE_LIST& tree, PIXELS& image, int background_colour);

void mark_bar_pattern_outlines(POLY_BASE_LIST& tree, const PIXELS& image);
void mark_halftone_outlines(POLY_BASE_LIST& tree, const PIXELS& image);

}  // namespace zelk
