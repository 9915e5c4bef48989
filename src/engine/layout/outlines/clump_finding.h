// Sorts the outlines of a page into characters, frames whose inside is sorted in turn, and lines or drawings.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class PIXELS;

// Marks the characters in and below `outlines`, the children of `parent` or the whole tree, as in_clump. Levels must
// be set, and ruling lines and graphics marked. With `strike`, and if the settings ask for it, a word that is struck
// through is replaced by its letters and the stroke goes to the lines of its region.
void find_clumps_in_outline_tree(POLY_BASE* parent, POLY_BASE_LIST& outlines, const PIXELS& image, ParseFlags flags,
                                 bool strike);

}  // namespace zelk
