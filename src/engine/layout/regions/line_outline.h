// Builds a region's polygon from the boxes and limits of its lines: a staircase down their left sides and up their
// right sides, with as few steps as the limits allow.
#pragma once

#include <vector>

#include "engine/geometry/region/region.h"

namespace zelk {

// Bands of rows from top to bottom, each with the columns that it spans.
using BOX1 = I2BOX;
using BOX1_LIST = std::vector<BOX1>;

enum class BandEdge { either_side, right_side };

// Widens the bands between two rows to x, adding and splitting bands as needed. A right side that lies left of a band
// answers false and drops that band and all below it.
bool band_list_add(BOX1_LIST& bands, int ya, int yb, int x, BandEdge edge);
// An inner band without width takes the columns that its neighbours share.
void band_list_fill_gaps(BOX1_LIST& bands);
// The bands that the lines cover, and those between them.
BOX1_LIST region_band_boxes(const POLY_REGN& region);

// Group the lines into runs that share one edge, and set their edges and run links. They answer the number of runs.
int mark_left_runs(POLY_REGN& region);
int mark_right_runs(POLY_REGN& region);

// For a text region. Where the two sides would cross it is split, and only the topmost part gets a new polygon.
// Answers the parts split off, which are in the tree but in no list.
POLY_BASE_ILIST make_region_outline(double skew, bool colour_parse, POLY_REGN& region);
// For any region with lines; never splits it.
void make_line_outline(POLY_REGN& region);
// Keeps the steps of the present polygon and pulls its sides in to the lines. A stepped polygon whose box overlaps
// another region stays as it is.
void refit_region_outline(const POLY_BASE_ILIST& text, const POLY_BASE_ILIST& other, POLY_REGN& region);

}  // namespace zelk
