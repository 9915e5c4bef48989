// Removes the false lines that dots, accents and dirt form close to a real one.
#pragma once

namespace zelk {

class POLY_REGN;

// A ditto mark stands so far from the entries of its row that it may form a line of its own.
void put_ditto_marks_into_rows(POLY_REGN& region);

// What the line below does not take as its punctuation goes to the region's noise clumps.
void remove_interlopers(POLY_REGN& region);

}  // namespace zelk
