// Gives every text line and every region its x-height, cap height and descender depth.
#pragma once

#include "engine/layout/records/height_word.h"

namespace zelk {

// Works on the regions that still need sublines, whose baselines must be fitted, and writes those sublines.
// `page_words` gathers the sizes of text that the page has, over all calls.
void make_xheights(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words);

}  // namespace zelk
