// A speck of dirt over a small letter, or the tip of an "f" before it, makes it as tall as its capital, and some differ
// in nothing else: "serVant", "fOr" and "tO".
#pragma once

#include "host/image/image.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Puts in lower case each such capital whose body is no taller than the small letters of its word, or else of its line,
// and any inside a word that is lower than the capital at its start. So are small capitals after a full one.
void lower_specked_letters(CLetterCont& letters, const CImage& bilevel);

}  // namespace zelk::reader
