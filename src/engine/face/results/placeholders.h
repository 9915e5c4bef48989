// Gives small pictures inside text and tables a place in the text.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CPage;

// Inserts a letter with LETTER::object_code for each such graphic region of the tree, except those in `skipped`, which
// have zones of their own.
void insert_graphic_placeholders(CPage& page, POLY_BASE_LIST& tree, const POLY_BASE_ILIST& skipped);

}  // namespace zelk
