// Tests of a single outline by which the line search tells rules, frames and grids from characters.
#pragma once

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/rules/line_modes.h"
#include "engine/layout/rules/shapes/line_ends.h"
#include "host/image/image.h"

namespace zelk {

// Added to the lininess of an outline that is very long for its height, or would be but for a few pixels.
double straight_edge_bonus(const POLY_STEP& outline);
// Lininess with that bonus: not negative for a line.
double line_score(const POLY_STEP& outline);

// A heavy bar with a row of holes, such as a white heading on black.
bool is_thick_block_with_holes(const POLY_STEP& outline, int dpi);

// A thin upright outline that ends on a horizontal line found before. `line_ends` may be null.
bool ends_on_crossing_line(const POLY_STEP& outline, LineEnds* line_ends, int dpi);
// The same, for an outline whose score falls short by no more than the margin.
bool is_spur_of_crossing_line(const POLY_STEP& outline, double score, LineEnds* line_ends, int dpi);

// A box whose corners are arcs, as buttons have them; a pill too, but no ellipse.
bool is_rounded_box(const POLY_STEP& outline);
// Very long and straight, and either no box or a box that is mostly hollow.
bool is_long_frame_outline(const POLY_STEP& outline, bool relaxed, double score);

struct StraightRuns {
  int straight = 0;
  int steps = 0;
};
void count_straight_step_runs(const POLY_STEP& outline, StraightRuns& counts);

bool has_only_tiny_children(const POLY_BASE& outline);
// False for black outlines or for holes, if the modes say so.
bool passes_area_sign_filter(const POLY_BASE& outline, LineModes modes);
bool fills_table_region(const POLY_BASE& outline);
// Too intricate to be worth searching.
bool is_huge_outline(const POLY_BASE& outline);
// A word that has merged with its underline.
bool is_profile_line_candidate(const POLY_STEP& outline, int dpi);
bool is_rectangular_outline(const POLY_STEP& outline, Resolution dpi, bool palette);

// The margin for check_box_shape that lets the sides of the box slope by one in `run`.
I2COORD slope_tolerances(const I2BOX& box, int run);

// Whether a cut gave back the original, to all appearances.
bool is_roughly_equal_outline(const POLY_BASE& original, const POLY_BASE& piece);
bool has_same_box_and_area(const POLY_BASE& outline, const POLY_BASE_LIST& others);

}  // namespace zelk
