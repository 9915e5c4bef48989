// Records how many height words the lines have that come up for a merge.
#pragma once

namespace zelk {

class BK_LINE;

// Appends to the debug file that "_save_sizeofheights" names, if any.
void save_height_word_counts(const BK_LINE& a, const BK_LINE& b);

}  // namespace zelk
