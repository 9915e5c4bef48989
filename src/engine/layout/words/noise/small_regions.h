// Clears the layout of regions that are too small to be zones. Resolutions are in dots per inch.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// A picture of less than an inch that lies within a single column of text becomes a child of that text.
void absorb_small_pictures(POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, int x_resolution,
                           int y_resolution);

// From the node, which may be null, and from all regions above it.
void delete_rule_lines_in_box(POLY_BASE* node, const I2BOX& box);

// Deletes the text regions that are mere slivers, unless they hold characters in line with other text.
void remove_narrow_regions(POLY_BASE_ILIST& text_regions, int x_resolution, int y_resolution);

// Turns small or nearly empty graphics into noise and dissolves small frames. With `strict`, only very small ones
// count. Answers the number of flat graphics and of frames that went.
int cleanup_small_nontext_regions(POLY_BASE_ILIST& other_regions, int x_resolution, int y_resolution, bool strict);

// Both of these clean-ups, and the count of the second.
int cleanup_small_regions(POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, int x_resolution,
                          int y_resolution, bool keep_narrow_text);

// A column of 1s in a sans serif face is as thin as a broken rule, but its pieces keep to the rows of other text.
bool is_column_of_characters(const POLY_REGN& region, const POLY_BASE_ILIST& text_regions);

}  // namespace zelk
