// Segments the clumps as the letters of another reading of the page suggest.
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/layout/words/prechop/prechop_scores.h"

namespace zelk {

// Clumps without a letter are segmented by their scores.
PrechopCounts prechop_with_letters(POLY_REGN& region, const LETTER_GRID& letters);

// Once more, after the specks are gone: a clump without a letter now joins a character that it nearly touches.
void recheck_letters(POLY_BASE_ILIST& regions, const LETTER_GRID& letters);

}  // namespace zelk
