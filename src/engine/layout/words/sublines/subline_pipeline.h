// From the clumps of text lines to their baselines, heights and sublines.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/run/parse_flags.h"

namespace zelk {

class BK_WORD;
class CLASSAPI;
class PIXELS;

// The classifier may be null.
void make_sublines(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, DLIST<BK_WORD>& page_words,
                   bool split_one_line_regions_only, ParseFlags flags);

}  // namespace zelk
