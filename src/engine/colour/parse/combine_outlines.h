// Joins what the colour parse found to the layout of the bilevel page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/image/image.h"

namespace zelk {

void combine_parser_outlines(POLY_BASE_LIST& tree, POLY_BASE_ILIST& other_regions, bool textual_pdf,
                             POLY_BASE_LIST& colour_outlines);

// A debug picture of either list or both.
void display_color_parse(ImageSize page, POLY_BASE_LIST* tree, POLY_BASE_LIST* colour_outlines, const Palette* palette);

}  // namespace zelk
