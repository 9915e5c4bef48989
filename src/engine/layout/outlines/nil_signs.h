// Finds the dashes that stand for nothing in the cells of a table.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Marks their outlines with POLY_CUSTOM::nil_sign, wherever in the tree they lie. "--" is two of them.
void mark_nil_signs(POLY_BASE& root, int dpi);

}  // namespace zelk
