// A footnote's figure behind a full stop, as in "the pianist.¹", is as high up as an apostrophe, and no dictionary
// expects a figure there.
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads an apostrophe that ends a word as a figure, where that was another reading and the mark is too tall for one.
void read_footnote_figures(CLetterCont& letters);

}  // namespace zelk::reader
