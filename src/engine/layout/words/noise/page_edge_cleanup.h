// Removes what the scanner left along the edges of the page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"
#include "host/image/colour.h"

namespace zelk {

class PIXELS;

// The palette may be null.
void edge_noise_removal(int width, int height, int resolution, POLY_BASE_LIST& page_regions,
                        POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, const Palette* palette,
                        ParseFlags flags);

// Drops what lies outside the sheet as it was scanned.
void remove_page_edge_graphics(PIXELS& image, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions);

// Turns the small regions in the corners of frames and tables into noise.
void remove_narrow_text_in_frames(int x_resolution, int y_resolution, POLY_BASE_LIST& tree,
                                  POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions);

// Fills the rows of tiny holes that a white dotted line leaves in the letters.
void remove_dotted_lines(POLY_BASE_ILIST& text_regions);

}  // namespace zelk
