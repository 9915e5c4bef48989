// A slash differs from a bare stroke by how far it leans, which no dictionary knows: "S/MIME" was read as "SIMIME" and
// "color" as "co/or".
#pragma once

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads each stroke as a slash that leans to the right much more than its word does. A slash that leans no more becomes
// an I or l where that makes a word.
void settle_slashes(CLetterCont& letters, const LanguageSet& languages, const CImage& bilevel);

}  // namespace zelk::reader
