// Cutting lines out of an outline leaves a flat list of shapes and holes. These put them back into a tree.
#pragma once

#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

// Hangs each piece whose area has the other sign under the tightest piece around it, and so on downwards.
void nest_outline_pieces(int sign, POLY_BASE_LIST& pieces);

// A point inside the outline on its middle row. Where it is too thin for one, a point on it.
I2COORD outline_mid_point(const POLY_STEP& outline);

inline I2COORD point_near_outline_centre(const POLY_BASE& outline) { return outline.outline_centre_coord(); }

// The outline takes as children those of the candidates that lie inside it.
void adopt_contained(POLY_BASE& outline, POLY_BASE_LIST& candidates);

// Deletes all in and below the list but the pieces of ruling lines, which become its members.
void keep_line_flagged_outlines(POLY_BASE_LIST& outlines);

// Changes no list, box or level.
void set_parents(POLY_BASE_LIST& outlines, POLY_BASE* parent);

}  // namespace zelk
