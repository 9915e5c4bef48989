// Settles the ruled lines of a page.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// After a failure the page has the lines that it had before. The palette may be null.
RECERR vote_page_lines(CPage& page, POLY_BASE_LIST& tree, const POLY_BASE_ILIST& other_regions, const Palette* palette);

}  // namespace zelk
