// In sans serif type a capital I and a small l are the same bare stroke, and recognition, which also has to read
// names and codes, can prefer "lt" to "It".
#pragma once

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads a word's first l as I where that was another reading, and only the I makes a word or may begin a name.
void settle_initial_strokes(CLetterCont& letters, const LanguageSet& languages);

// Reads a word's first i as I where it has no dot though others of its size have theirs: "Inc" was read as "inc".
void raise_dotless_initials(CLetterCont& letters, const CImage& bilevel);

}  // namespace zelk::reader
