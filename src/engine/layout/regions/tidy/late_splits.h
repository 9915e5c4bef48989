// The last steps of region tidying, which the caller's settings or the script of the page ask for.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Regions with fewer lines and fewer character-sized clumps than the minimum become noise and leave the list.
void demote_small_text_regions(POLY_BASE_ILIST& text, int min_characters);
// Cuts the regions into pieces of `max_lines` lines (0: any number), which keep the region's place as their `sequence`.
void split_by_line_count(POLY_BASE_ILIST& text, int max_lines, double skew);
// Cuts off the one or two lines with which a region reaches into the top or bottom of a large graphic.
void split_text_at_graphic_edge(const TidyPage& page);
// Hands the children of the list's NONB regions to their parents and deletes them. One without a parent stays.
void dissolve_nonblock_regions(POLY_BASE_LIST& tree);

}  // namespace zelk
