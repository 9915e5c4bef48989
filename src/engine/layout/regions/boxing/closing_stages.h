// The last steps of region boxing, which settle the non-text regions among themselves.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

class PIXELS;

// Grows frames to the regions in them. Of two that cross, the smaller is cut back or folded into the larger.
void fit_box_regions(POLY_BASE_ILIST& other);
void merge_intersecting_graphics(POLY_BASE_ILIST& other);
// For a colour parse: a graphic takes in the regions that crowd it, and graphics that nearly fill the page become one.
void consolidate_palette_graphics(const PIXELS& image, const TidyPage& page);
void join_stacked_graphics(POLY_BASE_ILIST& other, int dpi);
// Gives such text the colour no_outline_color_inverse.
void mark_text_over_graphics(const TidyPage& page);

}  // namespace zelk
