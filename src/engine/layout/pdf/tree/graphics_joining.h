// A drawing is traced as many separate patches and strokes. These steps put it together again, as far as that takes
// in no text. Each works on the list and on what its containers and boxes hold.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Graphics that nearly touch become one rectangular graphic.
void join_graphic_regions(POLY_BASE_LIST& nodes);
// A graphic takes in the ruling lines that lie in it, along it or right over it, such as the axes of a chart.
void join_graphics_with_rule_lines(POLY_BASE_LIST& nodes);
// A box without a frame grows over the ruling lines along its sides; four of one colour are its frame.
void frame_boxes_from_rule_lines(POLY_BASE_LIST& nodes);

}  // namespace zelk
