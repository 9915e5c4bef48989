// A power in plain figures is another number: "10³" would become "103".
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Writes the small raised figures behind a number, such as "10³" and "10⁻³", as raised ones. Behind letters, as in "m2"
// and in marks of footnotes, they cannot be mistaken and stay as they are.
void raise_powers(CLetterCont& letters);

}  // namespace zelk::reader
