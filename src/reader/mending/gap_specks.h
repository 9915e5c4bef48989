// In typewriter type the space between two words is as wide as a letter, and a speck in it passes for a sign:
// "loaded.with", "his'fine".
#pragma once

#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads marks between letters as spaces where they are much smaller than the page's full stops.
void part_words_at_specks(CLetterCont& letters);

}  // namespace zelk::reader
