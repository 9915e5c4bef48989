// In worn print of thin faces a comma loses its tail, and what is left is a full stop: "it was late. and we left".
#pragma once

#include "host/image/image.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads those full stops as commas that have the shape of a comma's head, where the stops amid sentences show that the
// page's commas have lost their tails.
void restore_faded_commas(CLetterCont& letters, const CImage& bilevel);

}  // namespace zelk::reader
