// Revises the words that word breaking made, by what their clumps are read as.
#pragma once

#include <span>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class LETTER_GRID;
struct LETTER;

// Forces all marks of a leader to its commonest character, and marks the word as fixed.
void fix_repeat_words(POLY_BASE_ILIST& regions);

// Weakens the spaces that another reading of the page lacks, and adds those that only it has. The grid points into
// `letters`.
void vote_spacing_with_letters(POLY_BASE_ILIST& regions, const LETTER_GRID& grid, std::span<const LETTER> letters);

// Parts words, without a visible space, where a sub- or superscript begins or ends, and optionally after dashes.
void split_words_at_dashes(POLY_BASE_ILIST& regions);

}  // namespace zelk
