// Writes the heights of a line into its baseboxes and clumps.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/characters/sublines.h"

namespace zelk {

class BK_WORD;
class TEXT_LINE;

// The rows of text with these heights that stands on y = baseline.
Sublines sublines_on(double baseline, const BK_WORD& heights);

// A line without a height word is left alone.
void set_line_sublines(TEXT_LINE& line);
// For all lines of the regions that are not yet marked BKREG_SUBLINES_DONE, which they then are.
void apply_xheights(POLY_BASE_ILIST& regions);

// Copies x-height and kerning gap from the region's first height word, if it has one.
void store_region_heights(POLY_REGN& region);

bool needs_sublines(const POLY_REGN& region);

}  // namespace zelk
