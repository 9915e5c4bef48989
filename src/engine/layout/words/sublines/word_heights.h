// Gives each word heights of its own, for lines that mix sizes or fonts.
#pragma once

#include "engine/layout/records/height_word.h"

namespace zelk {

// Fills the `words` of every line and moves the clumps' sublines to them; a clump whose sublines move loses its
// choices. The regions must have their word breaks, and `page_words` what make_xheights left there.
void make_word_xheights(POLY_BASE_ILIST& regions, BK_WORD_LIST& page_words);

}  // namespace zelk
