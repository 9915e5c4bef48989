// Puts back the lines and frames that a page came with, where the engine's results do not provide them.
#pragma once

#include "host/page/page.h"

namespace zelk {

// Only for a page with user zones, or one of which only the user zones were to be parsed.
void merge_original_rulelines(CPage& page, PageDescriptor descriptor);
// Only for a page with user zones. A frame that cuts through a zone, or merely surrounds a table, is left out.
void MergeOriginalFrames(CPage& page);

}  // namespace zelk
