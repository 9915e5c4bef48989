// Small measures of shape by which characters, lines, graphics and noise are told apart.
#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/model/clump/clump.h"
#include "engine/run/parse_flags.h"

namespace zelk {

// About the width of its strokes, in pixels.
double evaluate_linewidth_metric(const POLY_BASE& outline);

// -16 for a square, negative for most letters, large for thin or ragged shapes.
double evaluate_lininess_metric(const POLY_BASE& outline);
double evaluate_lininess_metric(const CLUMP& clump);
// The same, without the holes whose area is within the limit.
double two_level_compactness(const POLY_BASE& outline, int area_limit);

inline int evaluate_holiness_metric(const CLUMP& clump) { return clump.holiness_metric(); }
inline POLY_SHAPE evaluate_noise_metric(const POLY_BASE& outline) { return outline.shape_metric(); }
inline POLY_SHAPE evaluate_noise_metric(const CLUMP& clump) { return clump.shape_metric(); }

// What the neighbourhood search found out about the clump.
inline int evaluate_textline_metric(const CLUMP& clump) { return clump.line_vote; }
inline int evaluate_vertline_metric(const CLUMP& clump) { return clump.hline_vote; }
inline int evaluate_neighbour_metric(const CLUMP& clump) { return clump.band_quarter; }

// The members of the list and all below them.
int count_outline_tree(const POLY_BASE_LIST& outlines);
// Whether the node, or any below it, is a piece of a ruling line; and whether none in or below the list is.
bool subtree_has_line_outline(const POLY_BASE& node);
bool tree_has_no_flagged_outline(const POLY_BASE_LIST& outlines);

// How deep the ink is at its deepest: about half the thickness of the thickest stroke, at most 255.
int measure_outline_ink_depth(const POLY_BASE& outline);
// The same for a caller that measures many: `buffer` starts empty, grows as needed and is left all zero.
int rasterise_outline_to_buffer(const POLY_BASE& outline, std::vector<std::uint8_t>& buffer);
// The same on an 8-bit image that is all zero, and at least two pixels wider and higher than the outline.
int outline_ink_depth(const POLY_BASE& outline, PIXELS& image);

// Whether the outline is a word that has merged with its underline.
bool outline_profile_test(const POLY_STEP& outline);

// '.' for a clump that is small or a plain blob, else 'X'.
char16_t dot_or_char_code(const CLUMP& clump);

// How often the number of runs in a row changes to one that is new: 1 for "o". `runs_per_row` has an entry for each
// row of the outline, or is empty.
int count_row_run_changes(const POLY_BASE& outline, std::span<int> runs_per_row = {});

// About 1 for a convex outline, and more the more its contour turns back.
double contour_wiggle_ratio(const POLY_STEP& outline);

struct BoxEdgePoints {
  int left = 0;
  int top = 0;
  int right = 0;
  int bottom = 0;
};

// The points of the contour on each side of its box.
BoxEdgePoints count_box_edge_points(const POLY_STEP& outline);

// With its holes, it takes up most of its box.
bool fills_its_box(const POLY_BASE& outline);

// The margin for check_box_shape that lets the box be a little skewed; `share` narrows it.
I2COORD skew_tolerances(const I2BOX& box, double share = 1);
inline bool is_box_shaped(const POLY_STEP& outline) { return outline.check_box_shape(skew_tolerances(outline.box)); }
// Box-shaped, and too large for a character.
bool is_box_frame_of_size(const POLY_STEP& outline, I2COORD tolerances, int dpi, ParseFlags flags);

}  // namespace zelk
