// A frame of which the cutter got fewer than four sides, and the leftovers in the corners of frames.
#pragma once

#include <memory>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

// The pieces that join the sides of a frame with round corners. Uncut they would be read as brackets. Empty unless the
// outline is such a frame round a single field.
std::vector<const POLY_BASE*> round_corners_of(const POLY_STEP& outline, const RemovalResults& results);

// A cell of the outline's shape, if that is a box with two parallel lines. The lines then become its borders.
std::unique_ptr<POLY_REGN> make_box_cell_region(const POLY_STEP& outline, bool has_round_corners,
                                                RULE_LINE_LIST& rules);

// Makes borders of the thin character pieces that run along a side of the frame which has none yet.
void frame_pieces_to_rule_lines(const I2BOX& frame, RemovalResults& results, LineModes modes);

// If the outline lies in a corner of the nearest table or frame around it, it loses its shape class.
bool clear_shape_in_region_corner(POLY_BASE& outline);

// Deletes the square pieces that are what is left of a frame's rounded corners, and answers their number.
int delete_corner_pieces(POLY_BASE_LIST& characters, const RULE_LINE_LIST& rules);

}  // namespace zelk
