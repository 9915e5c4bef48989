// The classifiers take the Bulgarian word "ѝ", "her", for an "й".
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads a lone "й" as "ѝ" where its accent reaches less far over the letter than those of the page's other "й".
void restore_grave_accents(const POLY_BASE_ILIST& regions);

}  // namespace zelk
