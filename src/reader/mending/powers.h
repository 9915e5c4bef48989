// A power in plain figures is another number: "2³" would become "23", and "x² = 9" the equation of something else. So
// is a sum with the mark of a footnote.
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Writes the small raised figures behind numbers, variables and brackets as raised ones, and so the cents of a price.
// Units such as "m2" and the marks behind words cannot be mistaken and stay as they are.
void raise_powers(CLetterCont& letters);

}  // namespace zelk::reader
