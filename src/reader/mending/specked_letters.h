// A speck of dirt over a small letter, or the tip of an "f" before it, makes it as tall as its capital, and some differ
// in nothing else: "serVant" and "fOr".
#pragma once

#include "host/image/image.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Puts in lower case each such capital inside a word whose body is no taller than a small letter, and any that is lower
// than the capital at the word's start. So are small capitals after a full one.
void lower_specked_letters(CLetterCont& letters, const CImage& bilevel);

}  // namespace zelk::reader
