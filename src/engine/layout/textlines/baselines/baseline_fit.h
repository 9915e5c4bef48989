// Gives every text line a baseline: straight where that will do, else a chain of cubic segments. Regions marked
// BKREG_SUBLINES_DONE are passed over by make_baseboxes, fit_each_line_baseline and fit_baselines.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"
#include "host/base/threshold.h"

namespace zelk {

class BK_LINE;
class CLASSAPI;
class PIXELS;

// Marks lines without evidence of a baseline as weak, for borrow_neighbour_baselines.
inline BOOL_THRESHOLD baseline_mark_weak_lines{"baseline_mark_weak_lines", true};

// Merges the pieces of each glyph, sets aside what is no glyph, makes a basebox per glyph and measures the skews anew.
// The classifier may be null.
void make_baseboxes(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, ParseFlags flags);

// After the clumps have changed: one basebox per clump, in those lines that had any. The first also measures them
// against the baseline.
void remake_baseboxes(POLY_BASE_ILIST& regions);
void recreate_line_baseboxes(BK_LINE& line);

// Despite its name this fits no curve: it splits the lines where their glyphs change size.
void fit_each_line_baseline(POLY_BASE_ILIST& regions, bool only_one_line_regions);

// A line whose baseline steps is split there, and the new line follows it.
void fit_baselines(POLY_BASE_ILIST& regions);

// Improves the baselines of one region, and then lets the weak lines of all regions borrow.
void refit_region_baselines(POLY_REGN& region, POLY_BASE_ILIST& regions);

// Fits a line of the region from scratch, and any parts that split off it. Answers the number of splits.
int refit_merged_line(BK_LINE& line, POLY_REGN& region);

// Each weak line takes the baseline of the neighbour that suits its glyphs best, if any does, and new sublines.
void borrow_neighbour_baselines(POLY_BASE_ILIST& regions);

}  // namespace zelk
