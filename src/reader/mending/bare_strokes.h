// In sans serif type a capital I and a small l are the same bare stroke, and recognition, which also has to read
// names and codes, can prefer "lt" to "It".
#pragma once

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Where the page's own letters show how the two differ in height or width, an I or l goes by its shape. `grey` is the
// 8-bit picture of the page, if there is one. Elsewhere this reads a word's first l as I where that was another
// reading, and only the I makes a word or may begin a name; an I within a name becomes an l, and an l among initials or
// at the second part of "lineIndex" an I. A first i without a dot becomes an I, too, as "Inc" was read as "inc".
void settle_initial_strokes(CLetterCont& letters, const LanguageSet& languages, const CImage* grey = nullptr);

}  // namespace zelk::reader
