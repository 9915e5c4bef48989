// Tells whether a page lies on its side.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

// Makes lines both of the clumps as they stand and of their boxes turned by a quarter, and answers true when the turned
// ones make the better lines. `skew` is that of the winner; the regions keep the lines of their own clumps either way.
bool auto_orient(const PIXELS& image, POLY_BASE_ILIST& text_regions, float& skew, ParseFlags flags);

// True when the page is probably upside down. The lines must have their sublines.
bool doubt_page_orientation(CLASSAPI& classifier, POLY_BASE_ILIST& text_regions);
// The share of surely read glyphs whose top or bottom misses the subline that it belongs on.
float subline_mismatch_fraction(const POLY_BASE_ILIST& text_regions);
// The t statistic of how much better the regions' clumps read upright than upside down; 0 with too few.
float reclassification_confidence_shift(CLASSAPI& classifier, POLY_BASE_ILIST& text_regions);

}  // namespace zelk
