// The noise model judges a word by how surely it was read, not by where it stands. So it also drops the faint or worn
// beginning of a line: "FIG." before "12. Caning", or the first half of a word that was taken apart.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Clears the noise mark of words that stand in line with sound ones, and are as high.
void keep_doubted_words_in_text(POLY_BASE_ILIST& regions);

}  // namespace zelk
