// Forces the readings that no classifier can see in a single clump. The region's clumps must have been classified.
#pragma once

namespace zelk {

class POLY_REGN;

// Joins pairs of ticks, commas and angles into quotation marks, curls straight quotes if the host asks for that, and
// joins fractions and percent signs.
void fix_quotes(POLY_REGN& region);
// Joins a raised digit, a slash and a lowered digit, and the rings and the stroke of a percent sign.
void fix_fractions(POLY_REGN& region);
// A round mark with room on both sides is a bullet, if enough of its choices say so.
void fix_bullets(POLY_REGN& region);
// Parts a full stop or comma from the letter whose arm reaches over it, as in "r.", which would be read as the letter
// alone.
void part_stops(POLY_REGN& region);
// Gives back to a narrow letter the accent or dot that leans over the stop behind it, as in "aquí." and an italic "ї.".
// The two marks would pass for a colon or get lost.
void return_accents(POLY_REGN& region);
// Parts an apostrophe from the "L" over whose foot it stands, which would be read as the letter alone.
void part_apostrophes(POLY_REGN& region);
// Parts an opening quote from the letter whose shoulder or foot reaches under it, as in "'A" and "'len", which would be
// read as "A" and "Ten". A pair of quotes then still has to be joined.
void part_opening_quotes(POLY_REGN& region);
// Parts a closing quotation mark from the stop or comma under it. Kerned, as in "size”.", the second tick and the stop
// lie in one clump, which reads as a question mark or a colon.
void part_quotes_from_stops(POLY_REGN& region);
// Joins the halves of æ and ť where those are common letters. Each half is a sound character too, as in "vaere".
void rejoin_halved_letters(POLY_REGN& region);

}  // namespace zelk
