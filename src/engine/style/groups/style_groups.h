// Turns the many clusters of a batch into the few fonts of its page. The steps run in this order; after the first, a
// letter's `cluster` is the number of its group.
#pragma once

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// Joins clusters with their neighbours in the line, then with the line above, and last across the page.
void build_style_groups(PageAnalysis& analysis);
// Settles the face of groups whose clusters each had too few letters to tell.
void decide_group_serif(PageAnalysis& analysis);
// A typewriter stretches its "i" and "l" with long serifs, which leaves their boxes nearly empty. Such a group gets a
// fixed pitch even when its letter spacing did not show one.
void mark_light_serif_groups(PageAnalysis& analysis);
// Gives the words without a group that of the neighbours they are more like, or one of their own.
void assign_unclustered_runs(PageAnalysis& analysis);

}  // namespace zelk::style
