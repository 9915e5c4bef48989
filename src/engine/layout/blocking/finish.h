// The stages that close a pass of blocking.
#pragma once

#include "engine/layout/records/blocking_page.h"

namespace zelk {

// Gives the regions their final shapes and drops the insignificant ones. May follow a pass that was cancelled.
void finish_blocking(const BlockingPage& page, const BlockingOptions& options);

// Slivers of text and small graphics, unless the kind of page needs them.
void drop_small_regions(const BlockingPage& page, const BlockingOptions& options);

void set_tree_color(POLY_BASE_LIST& tree, int colour);

}  // namespace zelk
