// The engine parts a drop capital from its word by a space, or reads a very tall one as a paragraph of its own.
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Puts each at the head of the first line beside it, in that line's zone, and gives it the style of a drop capital.
void join_drop_capitals(CLetterCont& letters);

}  // namespace zelk::reader
