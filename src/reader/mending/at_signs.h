// Worn print keeps little of an "@" but the letter inside it: "mary.hill@example.org" becomes "mary.hillaexample.org".
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads a round small letter as "@" where it stands higher than its neighbours and what follows ends as an address
// does.
void read_worn_at_signs(CLetterCont& letters);

}  // namespace zelk::reader
