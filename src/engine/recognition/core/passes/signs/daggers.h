// A dagger differs from a "t" by its point alone, and texts hold many more of those. The word search reads "†" as "t"
// or "T" behind a word, and takes a cell of a table with nothing else in it for dirt.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads "†" where all classifiers do, and keeps it where it stands alone.
void restore_daggers(const POLY_BASE_ILIST& regions);

}  // namespace zelk
