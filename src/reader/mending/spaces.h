// Takes out the spaces that the engine found on the page but that part no words.
#pragma once

#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

void close_up_spaces(CLetterCont& letters, const LanguageSet& languages = {});

}  // namespace zelk::reader
