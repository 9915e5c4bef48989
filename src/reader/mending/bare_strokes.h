// In sans serif type a capital I and a small l are the same bare stroke, and recognition, which also has to read
// names and codes, can prefer "lt" to "It".
#pragma once

#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads a word's first l as I where that was another reading, and only the I makes a word or may begin a name; and its
// first i where that has no dot, as "Inc" was read as "inc". An I within a name becomes an l, and
// an l between capitals an I.
void settle_initial_strokes(CLetterCont& letters, const LanguageSet& languages);

}  // namespace zelk::reader
