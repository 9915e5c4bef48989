// Finds heights for the clusters that have no letter to take them from, such as a lone dash or the word "it".
#pragma once

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// They are guessed from the cluster's own signs, then taken from the nearest match among the neighbouring words, and
// last from the page's main text.
void complete_clusters(PageAnalysis& analysis);

}  // namespace zelk::style
