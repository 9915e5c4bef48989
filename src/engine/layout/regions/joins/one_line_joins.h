// Small joins that the surroundings of the regions make plain. Those that count answer the number of joins.
#pragma once

#include "engine/layout/regions/tidy_page.h"

namespace zelk {

// Dissolves the small colour containers that lie within the box of a text region beside them in the tree.
void remove_small_flag128_regions(const TidyPage& page);
// The few pieces of one line that are all that their parent holds.
int join_one_line_siblings(const TidyPage& page);
// The regions stacked closely inside a small frame.
void join_text_in_small_box(const TidyPage& page);
// A tiny ring right after a text, which is the full stop of Asian scripts.
int join_box_to_text(const TidyPage& page);
// The full stop or comma that was torn off a short line, as from the last word of a paragraph. Alone it is too small
// for text, and would be lost as noise.
int join_final_stops(const TidyPage& page);

}  // namespace zelk
