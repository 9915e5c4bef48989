// Breaks text lines into words, the last step of layout before recognition.
//
// The clumps move from the lines' BK_LINEs to their region's list, in reading order, with a space clump at every break
// and after every line. Clumps and word breaks that the region held before are deleted. Each word gets a WORDBRK with
// one WORDGRP, and one empty WORDBRK ends the region. A line without clumps is deleted.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

void make_words(POLY_BASE_ILIST& regions);
void break_region_words(POLY_REGN& region);

}  // namespace zelk
