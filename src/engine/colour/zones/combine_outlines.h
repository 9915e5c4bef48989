// Joins what the colour parse found to the layout of the bilevel page.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Gives the regions of `tree` the colours of the outlines that they match or lie in. A colour box that is no zone yet
// becomes a container round its regions. Containers and matched regions other than text are added to `other_regions`,
// and `colour_outlines` is emptied.
void combine_parser_outlines(POLY_BASE_LIST& tree, POLY_BASE_ILIST& other_regions, bool textual_pdf,
                             POLY_BASE_LIST& colour_outlines);

}  // namespace zelk
