// Quotation marks of several clumps. The region's clumps must have been classified.
#pragma once

namespace zelk {

class POLY_REGN;

// Joins pairs of ticks, commas and angles into quotation marks, curls straight quotes if the host asks for that, and
// joins fractions and percent signs.
void fix_quotes(POLY_REGN& region);

}  // namespace zelk
