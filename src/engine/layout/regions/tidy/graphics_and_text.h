// The steps of region tidying that concern graphics, or text that is to be treated as one.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Joins two graphics that a ruling line connects across a gap without text.
void join_graphics_by_rule(const TidyPage& page);
// A vertical line of text that stands alone becomes a graphic, so that the horizontal steps leave it alone.
void move_vertical_text_to_graphics(const TidyPage& page);
// Flags the small text regions right below a figure as captions.
void mark_text_below_graphics(const TidyPage& page);

}  // namespace zelk
