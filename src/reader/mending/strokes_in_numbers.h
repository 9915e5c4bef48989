// In many faces a 1 hardly differs from an l, and no dictionary knows numbers: "11 nurses" was read as "l l nurses",
// "06123" as "06 l 23" and "2018" as "20l8".
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads strokes among figures as 1, and closes up the number that they had fallen out of.
void read_strokes_in_numbers(CLetterCont& letters);

}  // namespace zelk::reader
