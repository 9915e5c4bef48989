// Words whose letters were read in two alphabets.
#pragma once

#include "host/language/languages.h"
#include "host/language/printed_text.h"

namespace zelk {

// Writes each run of letters in the alphabet that most of its letters are in: Latin, or that of the language.
void unify_scripts(LANGUAGES language, PrintedText& print);

}  // namespace zelk
