// The baseline of one text line.
#pragma once

#include "engine/layout/records/region_record.h"

namespace zelk {

// Bottoms within this many typical heights of each other may lie on one level, and glyphs whose heights differ by no
// more are of one size.
inline DOUBLE_THRESHOLD baseline_grouping_distance{"baseline_grouping_distance", 0.15};

// Whether the line has boxes enough to choose its own slope.
bool deserves_free_fit(const BK_LINE& line);
void refit_straight_line(BK_LINE& line, const BK_REGN& region);

// At the slope of the line.
BSPLINE straight_curve(const BK_LINE& line, double offset);
// Makes the straight bottom line the baseline.
void straighten_baseline(BK_LINE& line);
// Sets the boxes' `base_dist`, and the baseline's error.
void measure_residuals(BK_LINE& line);

// Puts a part that was split off the line into a text line of its own behind it, and refits both.
BK_LINE& insert_split_part(BK_LINE& line, std::unique_ptr<BK_LINE> part, POLY_REGN& region);

// Improves on the baseline that the line has; the line must have baseboxes. Answers the part that was split off at a
// step in the baseline, which now follows the line with a straight baseline, or null.
BK_LINE* fit_line_baseline(BK_LINE& line, POLY_REGN& region);

// A plainer fit that takes the line to be nearly straight and never splits it, for callers of the library.
void fit_line_baseline_by_levels(BK_LINE& line, const BK_REGN& region);

// Splits the line at the first place where its glyphs change size, if there is one.
void split_line_at_height_step(BK_LINE& line, POLY_REGN& region);

}  // namespace zelk
