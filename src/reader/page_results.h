// What the engine left in a page, as the reader hands it out.
#pragma once

#include "host/page/page.h"
#include "zelk/reader.h"

namespace zelk::reader {

Page results_of(const CPage& page, int input_dpi);

// Clipped to the input.
Box in_input_pixels(const CPage& page, const tagRECT& rect);

}  // namespace zelk::reader
