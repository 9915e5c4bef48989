#pragma once

#include <vector>

#include "host/page/letter_container.h"

namespace zelk::reader {

// The underscores of an underlined address merge with the line below it, and leave a gap between two words. A PDF file
// tells where they are: `underscores` are their boxes, in the pixels of the letters.
void fill_in_hidden_underscores(CLetterCont& letters, std::vector<tagRECT> underscores);

}  // namespace zelk::reader
