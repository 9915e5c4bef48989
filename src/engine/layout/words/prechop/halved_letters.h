// Letters that were cut in half. The region's clumps must have been classified.
#pragma once

namespace zelk {

class POLY_REGN;

// Joins the halves of æ and ť where those are common letters. Each half is a sound character too, as in "vaere".
void rejoin_halved_letters(POLY_REGN& region);

}  // namespace zelk
