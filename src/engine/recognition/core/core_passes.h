// The two passes of the recognition core over the text of a page.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void coremain(POLY_BASE_ILIST& regions);
// False when it was stopped before the page was complete.
bool coremain2(POLY_BASE_ILIST& regions);

}  // namespace zelk
