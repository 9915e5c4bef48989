// Hands the blocked text lines over to recognition.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

class CLASSAPI;

// Cuts touching characters apart. The classifier may be null.
void vectchop_clumps(POLY_BASE_ILIST& text_regions, CLASSAPI* classifier);

void setup_core_structures(POLY_BASE_ILIST& text_regions);

}  // namespace zelk
