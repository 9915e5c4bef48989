#pragma once

#include "host/page/letter_container.h"

namespace zelk {

// Also removes the space that is left without a word at one of its sides, and the end of a line that is left empty.
void remove_from_text(CLetterCont& letters, int index);

}  // namespace zelk
