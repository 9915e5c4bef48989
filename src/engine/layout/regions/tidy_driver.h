// Splits and joins the text regions. Afterwards both lists hold the regions of the tree in reading order.
#pragma once

#include "engine/layout/blocking/pipeline.h"

namespace zelk {

// Right after the lines are made.
void tidyup_regions1(const BlockingPage& page, const BlockingOptions& options);
// Once they have their heights.
void tidyup_regions2(const BlockingPage& page, const BlockingOptions& options);

}  // namespace zelk
