// The words of a page in two alphabets.
#pragma once

#include "host/language/mixed_scripts.h"

namespace zelk {

// Gives each word the right alphabet, where its letters exist in both. Line feeds become spaces.
void settle_mixed_words(LANGUAGES language, const KnownWords& known, PrintedText& print);

}  // namespace zelk
