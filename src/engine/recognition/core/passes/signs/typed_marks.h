// Worn typewriters print a thick hyphen, and an apostrophe that is nearly as high as a letter.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads a hyphen for the "≈" in "Guinea≈pigs".
void restore_smudged_hyphens(const POLY_BASE_ILIST& regions);

// Reads an apostrophe for the "t" of "Fraenkelts" that hangs over the baseline.
void restore_typed_apostrophes(const POLY_BASE_ILIST& regions);

}  // namespace zelk
