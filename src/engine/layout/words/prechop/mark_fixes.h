// Forces the readings that no classifier can see in a single clump. The region's clumps must have been classified.
#pragma once

namespace zelk {

class POLY_REGN;

// Joins pairs of ticks, commas and angles into quotation marks, curls straight quotes if the host asks for that, and
// joins fractions.
void fix_quotes(POLY_REGN& region);
// Joins a raised digit, a slash and a lowered digit.
void fix_fractions(POLY_REGN& region);
// A round mark with room on both sides is a bullet, if enough of its choices say so.
void fix_bullets(POLY_REGN& region);

}  // namespace zelk
