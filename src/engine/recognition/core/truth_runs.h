// Hooks for a test harness that knows the true character boxes of a page (pxy_grid). Run after the core, they show
// what it would have read with perfect segmentation or classification. The engine itself never calls them.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Makes a candidate for each true box, and with `classify` gives it the true character. Regions without words are
// deleted.
void make_pxy_groups(POLY_BASE_ILIST& regions, bool classify);

// Reads the words from the truth alone, and then has the classifiers answer beside it.
void postcore_test_hook(const CorePage& page);

// Read the words again with the true segmentation, or with the true characters of the candidates that match their
// boxes. The dumps are named after `base_name`, which may be null.
void pxy_test_run(const CorePage& page, const char* base_name);
void cheat_test_run(const CorePage& page, const char* base_name);

}  // namespace zelk
