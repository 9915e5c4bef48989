// A power of ten in plain figures is another number: "10³" would become "103".
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Writes the small raised figures behind a 10 as raised ones. Behind a minus, as in "10-3", behind letters, as in "m2",
// and in marks of footnotes they cannot be mistaken and stay as they are.
void raise_powers(CLetterCont& letters);

}  // namespace zelk::reader
