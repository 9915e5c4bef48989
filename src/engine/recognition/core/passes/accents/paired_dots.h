// The dots of "ä" and "ё".
#pragma once

#include "engine/geometry/outline/outline_node.h"
#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads "Королёв" for "Королев" and "ägg" for "agg", also listed words, where two dots stand side by side over the
// letter and the classifiers offer it with them. Specks do not come in such pairs.
void restore_paired_dots(const POLY_BASE_ILIST& regions);

// The dots of an "ï" stand over the letters beside it, too, which may have taken one: reads "Haïti" for "Haiti".
void restore_parted_dots(const CorePage& page);

}  // namespace zelk
