// In worn print of thin faces a comma loses its tail, and what is left is a full stop: "it was late. and we left".
#pragma once

#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Reads the stops after whole words amid a sentence as commas, where a worn page has several.
void restore_faded_commas(CLetterCont& letters, const LanguageSet& languages);

}  // namespace zelk::reader
