// Splits and joins the text regions. Afterwards both lists hold the regions of the tree in reading order.
#pragma once

#include "engine/layout/records/blocking_page.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// With the horizontal resolution.
TidyPage tidy_page_of(const BlockingPage& page, const BlockingOptions& options);

// Right after the lines are made.
void tidyup_regions1(const BlockingPage& page, const BlockingOptions& options);
// Once they have their heights.
void tidyup_regions2(const BlockingPage& page, const BlockingOptions& options);

}  // namespace zelk
