// Chooses the words of a region from its lattice of word breaks, and marks them.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class POLY_REGN;

// Replaces the region's path by the best chain of words, each with its first reading. A run that no word with a
// reading covers is left out. The path is good until any of its words is read again.
void top_choice_search(POLY_REGN& region);

// Marks the candidates and choices of each region's path, and the spaces between its words, as optimal.
void mark_optimal_path(const POLY_BASE_ILIST& regions);
void unmark_optimal_path(const POLY_BASE_ILIST& regions);
// Both, for when the paths have changed.
void renew_optimal_path(const POLY_BASE_ILIST& regions);

}  // namespace zelk
