// Turns the loose clumps of text regions into text lines with straight fits.
#pragma once

#include <optional>

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"
#include "host/base/threshold.h"

namespace zelk {

// How far a line reaches sideways for a clump, in typical heights.
inline INT_THRESHOLD makeline_gap_multiple{"makeline_gap_multiple", 4};
// A clump of this height is never too small to count.
inline INT_THRESHOLD makeline_max_small_limit{"makeline_max_small_limit", 9};

// Leaves the lines in reading order and answers the skew of the page, which is measured unless it is known. What fits
// no line goes to the region's noise clumps, or stays among the small or big clumps of its BK_REGN.
double make_textlines(POLY_BASE_ILIST& regions, int resolution, ParseFlags flags,
                      std::optional<double> known_skew = std::nullopt);

// Sets each region's skew from the slopes of its lines, and refits the lines with it. Answers the skew of the page: the
// known one, else that of the long lines, else the fallback.
double estimate_skews(POLY_BASE_ILIST& regions, std::optional<double> known_skew, double fallback);

}  // namespace zelk
