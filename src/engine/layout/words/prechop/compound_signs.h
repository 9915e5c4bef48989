// Fractions and percent signs of several clumps. The region's clumps must have been classified.
#pragma once

#include "engine/model/edit/clump_edit.h"

namespace zelk {

class POLY_REGN;

// Joins a raised digit, a slash and a lowered digit, or the rings and the stroke of a percent sign, if they begin here.
void join_compound_sign(CLUMP_IT& it, POLY_REGN& region);
// The same throughout the region, and percent signs that were cut in half.
void fix_fractions(POLY_REGN& region);

}  // namespace zelk
