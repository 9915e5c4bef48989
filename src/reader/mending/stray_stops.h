// A speck that lies on the baseline is read as a full stop: "we have. closed".
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Takes out the full stops that stand far from all words, those amid a sentence that differ from the page's others in
// size or height, and those that were cut off a figure.
void drop_stray_stops(CLetterCont& letters);

}  // namespace zelk::reader
