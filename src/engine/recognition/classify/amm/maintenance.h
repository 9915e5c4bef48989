// What the recognition core asks of AMM between its passes.
#pragma once

#include "host/base/threshold.h"

namespace zelk {

inline INT_THRESHOLD amm_show_samples{"_amm_show_samples", 0};  // draws a debug picture

// Both retire prototypes that could be taken for another character's, and answer how many.
int mm_filter_protos();
int mm_filter_protos2();

void mm_build_tree();

void mm_draw_tree();
void mm_show_protos();

}  // namespace zelk
