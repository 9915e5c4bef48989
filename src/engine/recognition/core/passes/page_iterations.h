// Goes over the page again and again, so that hard words profit from what was learnt on the easy ones.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

struct IterationState {
  int iteration = 0;
  int progress_base = 40;  // percent
};

// All iterations, then finish_iterations.
void paws(const CorePage& page);

// True when another is wanted. It leaves the regions' paths stale.
bool paws_iteration(const CorePage& page, IterationState& state);
// Joins the halves of quotation marks and runs reclassify_words.
void finish_iterations(const CorePage& page);
// Gives the doubtful words a last reading with all that the adaptive classifier knows, and chooses the paths.
void reclassify_words(const CorePage& page);

}  // namespace zelk
