// A look at all the text of a page before lines are made of it.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/textlines/grid/broken_line.h"

namespace zelk {

class MANWIN;

// Traces the edges of the columns. On the way it deletes the clumps that are pieces of rules or of hatching, and widens
// the bands of dots and accents to their letters. With a window, it draws what it found.
Alignments find_broken_lines(POLY_BASE_ILIST& regions, int resolution, MANWIN* window = nullptr);

}  // namespace zelk
