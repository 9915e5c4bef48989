// A frame of which the cutter got fewer than four sides, and the leftovers in the corners of frames.
#pragma once

#include <memory>

#include "engine/geometry/region/region.h"
#include "engine/layout/rules/removal/search_context.h"

namespace zelk {

// A cell of the outline's shape, if that is a box with two parallel lines. The lines then become its borders.
std::unique_ptr<POLY_REGN> make_box_cell_region(const POLY_STEP& outline, RULE_LINE_LIST& rules);

// Makes borders of the thin character pieces that run along a side of the frame which has none yet.
void frame_pieces_to_rule_lines(const I2BOX& frame, RemovalResults& results, LineModes modes);

// If the outline lies in a corner of the nearest table or frame around it, it loses its shape class.
bool clear_shape_in_region_corner(POLY_BASE& outline);

// Deletes the square pieces that are what is left of a frame's rounded corners, and answers their number.
int delete_corner_pieces(POLY_BASE_LIST& characters, const RULE_LINE_LIST& rules);

}  // namespace zelk
