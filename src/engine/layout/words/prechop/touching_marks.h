// Parts marks from the letters that they touch or reach over. The region's clumps must have been classified.
#pragma once

namespace zelk {

class POLY_REGN;

// A full stop or comma from the letter whose arm reaches over it, as in "r.", which would be read as the letter alone.
void part_stops(POLY_REGN& region);
// A decimal point from the figure behind it whose arm reaches back over it, as in a narrow "2.79", which would be read
// as "279".
void part_decimal_points(POLY_REGN& region);
// Gives back to a narrow letter the accent or dot that leans over the stop behind it, as in "aquí." and an italic "ї.".
// The two marks would pass for a colon or get lost.
void return_accents(POLY_REGN& region);
// Gives back to an italic "i" or "j" the dot that leans over the "j" behind it. Its stem would pass for a "t" or an
// "I", and "Zij" would become "Zy".
void return_dots(POLY_REGN& region);
// An apostrophe from the "L" over whose foot it stands, which would be read as the letter alone.
void part_apostrophes(POLY_REGN& region);
// An opening quote from the letter whose shoulder or foot reaches under it, as in "'A" and "'len", which would be read
// as "A" and "Ten". A pair of quotes then still has to be joined.
void part_opening_quotes(POLY_REGN& region);
// A closing quotation mark from the stop or comma under it. Kerned, as in "size”.", the second tick and the stop lie in
// one clump, which reads as a question mark or a colon.
void part_quotes_from_stops(POLY_REGN& region);

}  // namespace zelk
