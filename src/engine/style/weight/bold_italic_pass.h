// The last step on a batch: which words are bold, and which of the italic ones are upright after all.
#pragma once

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// Needs the style groups. Leaves the letters of a page outside 200 to 599 dpi as they are.
void bold_italic_pass(PageAnalysis& analysis);

}  // namespace zelk::style
