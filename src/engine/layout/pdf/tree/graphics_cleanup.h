// The last steps on the graphics of a palette page. Each works on the whole subtree.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Siblings that share much of either's area become one region in the shape of their union.
void merge_overlapping_graphics(POLY_BASE_LIST& nodes);
// A graphic within a graphic is dissolved into it. `container` is the graphic that the list lies in, if any.
void flatten_nested_graphics(POLY_BASE_LIST& nodes, POLY_REGN* container = nullptr);
// A region that lies in an outline moves up beside it, and so does one in a text region: blocking deletes text that
// turns out to be noise with all that it holds.
void lift_regions_out_of_outlines(POLY_BASE_LIST& nodes);
// A flat graphic of five strokes or more is a dashed or dotted line.
void dash_strips_to_rule_lines(POLY_BASE_LIST& nodes);
void remove_tiny_graphics(POLY_BASE_LIST& nodes);

}  // namespace zelk
