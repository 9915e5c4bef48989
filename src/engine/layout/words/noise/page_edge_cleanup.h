// Removes what the scanner left along the edges of the page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"
#include "host/image/colour.h"

namespace zelk {

class PIXELS;
class TEXT_LINE;

// Appends the content box to `page_regions`, as a noise region, and turns what lies outside it into noise. The palette
// may be null.
void edge_noise_removal(int width, int height, int resolution, POLY_BASE_LIST& page_regions,
                        POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, const Palette* palette,
                        ParseFlags flags);

// Drops what lies outside the sheet as it was scanned.
void remove_page_edge_graphics(PIXELS& image, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions);

// Turns the small regions in the corners of frames and tables into noise.
void remove_narrow_text_in_frames(int x_resolution, int y_resolution, POLY_BASE_LIST& tree,
                                  POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions);

// Both are included, and their clumps go with them.
void delete_text_line_range(POLY_REGN& region, const TEXT_LINE& first, const TEXT_LINE& last);

// Fills the rows of tiny holes that a white dotted line leaves in the letters.
void remove_dotted_lines(POLY_BASE_ILIST& text_regions);

}  // namespace zelk
