// Removes the false lines that dots, accents and dirt form close to a real one.
#pragma once

namespace zelk {

class POLY_REGN;

// What the line below does not take as its punctuation goes to the region's noise clumps. Ditto marks stay a line.
void remove_interlopers(POLY_REGN& region);

}  // namespace zelk
