// Splits text regions at irregular gaps between their lines, and at rules.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

enum class SplitScope { all_regions, markers };

// Where the gap does not fit the line spacing or the x-height changes. Two lines show no spacing and are always parted.
void split_by_spacing(const TidyPage& page, SplitScope scope = SplitScope::all_regions);
// Only where the x-height changes, but already at a slight change.
void split_by_xheight(const TidyPage& page);
// Where a horizontal rule that reaches out of the region passes between two lines.
void split_regions_at_rules(const TidyPage& page);

}  // namespace zelk
