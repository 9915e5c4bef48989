// Tells what a tall and narrow text region holds.
#pragma once

#include <vector>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Marks of one size, one below the other.
bool is_bullet_column(const POLY_REGN& region, const POLY_BASE_ILIST& text_regions);

// The regions that hold nothing but markers of a list, which stand beside its items. They may be one region each.
std::vector<const POLY_REGN*> list_markers(const POLY_BASE_ILIST& text_regions);

// One line of text on its side, each character of which has become a line. `resolution` is in dots per inch.
bool is_vertical_text_line(const POLY_REGN& region, int resolution);
// Short words on their side, such as the title of an axis or the headings of a table. There may be several abreast.
bool holds_sideways_words(const POLY_REGN& region, int resolution);

}  // namespace zelk
