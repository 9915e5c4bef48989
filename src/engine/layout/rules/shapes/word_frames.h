// A manual shows a key as a word in a frame, in the middle of a sentence.
#pragma once

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Deletes such frames, and leaves their words in the line of text. As a region of its own the word would be read apart
// from its sentence, and a frame round a single letter is too small for the line search. Anything else is kept: a box
// that stands alone, a field of a form with room to spare, and a round sign.
void free_framed_words(POLY_BASE_LIST& outlines, int dpi);

}  // namespace zelk
