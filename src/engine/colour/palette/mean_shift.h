// Reduces a palette by moving each entry to the densest point of the page's colours near it, and merging those that
// arrive together. Unlike a fixed distance, this follows the page's own contrast, as a grey page needs.
#pragma once

#include "engine/colour/palette/colour_cluster.h"

namespace zelk {

// The window's radius is `window_factor` times the standard deviation of the page's colours. Merges at most
// `merge_limit` pairs, and answers the number of entries then in use. The same input always gives the same result.
int mean_shift_pass(COLOR_CLUSTER& cluster, int merge_limit, float window_factor);

}  // namespace zelk
