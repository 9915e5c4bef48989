// Returns to the text the strokes that were taken for ruling lines.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class CLASSAPI;
class PIXELS;

// The classifier may be null.
void recheck_lines(PIXELS& image, CLASSAPI* classifier, POLY_BASE_LIST& tree, POLY_BASE_ILIST& text_regions,
                   ParseFlags flags);

}  // namespace zelk
