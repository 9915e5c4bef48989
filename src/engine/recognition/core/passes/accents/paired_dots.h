// The dots of "ä" and "ё".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads "Королёв" for "Королев" and "ägg" for "agg", also listed words, where two dots stand side by side over the
// letter and the classifiers offer it with them. Specks do not come in such pairs.
void restore_paired_dots(const POLY_BASE_ILIST& regions);

}  // namespace zelk
