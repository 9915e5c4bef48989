// Merges text lines that are really one. `gap` is how far a line reaches sideways, and `expansion` the height that a
// line is expected to take up with the space around it.
#pragma once

#include <vector>

#include "engine/run/parse_flags.h"

namespace zelk {

class BK_LINE;
class POLY_REGN;

// x0 and x1 are the columns of the clump or line that brought the two together.
bool lines_should_merge(const BK_LINE& a, const BK_LINE& b, int x0, int x1, int gap, double expansion);

// Also stretches the offsets and bands of thin lines towards `expansion`; the next fit restores the offsets.
// True when any lines have been merged.
bool merge_overlapping_textlines(POLY_REGN& region, int gap, ParseFlags flags, double expansion);
// The same for a caller that has the region's lines at hand, and goes on with them.
bool merge_overlapping_textlines(POLY_REGN& region, std::vector<BK_LINE*>& lines, int gap, ParseFlags flags,
                                 double expansion);

// Deletes a line whose clumps have all gone to `heir`, which also takes over what it had set aside.
void delete_emptied_line(BK_LINE& emptied, BK_LINE& heir, POLY_REGN& region);

// English has more ascenders than accents, so what lies between two of its lines belongs rather to the upper one.
bool page_is_english_only();

}  // namespace zelk
