// Fractions and percent signs of several clumps. The region's clumps must have been classified.
#pragma once

namespace zelk {

class POLY_REGN;

// Joins a raised digit, a slash and a lowered digit, the rings and the stroke of a percent or per mille sign, and the
// halves of a percent sign that was cut.
void join_compound_signs(POLY_REGN& region);

}  // namespace zelk
