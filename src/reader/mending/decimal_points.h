// On a receipt the decimal point is the mark that matters most and prints worst.
#pragma once

#include "host/image/image.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Takes out the space of "9. 50" where it is narrower than those between words, and those of "1, 250. 00" in letters of
// double width. Mends what the first sign of "@17.90" or "10.00" was mistaken for, and in a column of sums the broken
// figures of "7.U0".
void mend_decimal_points(CLetterCont& letters);

// Finds the point of "9 50" on the 8-bit picture of the page, if there is one, where it was too pale for the engine to
// see. Where it is gone altogether, a column of amounts can still tell that there was one.
void find_lost_points(CLetterCont& letters, const CImage* grey);

}  // namespace zelk::reader
