// Takes out the spaces that the engine found on the page but that part no words.
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

void close_up_spaces(CLetterCont& letters);

}  // namespace zelk::reader
