// In tight Greek type, the accent of a letter runs into the "λ" after it, and the arm of a "σ" into a "τ".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class PFSM_FACTORY;

// Reads "άλλου" for "αλλου" and "στο" for "οτο" where the second letter reaches over the first, and only that makes a
// word.
void restore_overhung_greek(const POLY_BASE_ILIST& regions, const PFSM_FACTORY& factory);

}  // namespace zelk
