// Tells the 1 of unlisted words from an I or an l by the page's own print.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// In many faces the three differ by no more than a flag or a foot, and the classifiers, which know hundreds of faces,
// take "ls -l" for "1s -1". But the page has others of the same font in words and numbers that leave no doubt.
void settle_strokes_by_own_print(const POLY_BASE_ILIST& regions);

}  // namespace zelk
