// The same print, read as a letter of another alphabet.
#pragma once

#include <cstddef>

#include "host/language/languages.h"
#include "host/language/printed_text.h"

namespace zelk {

// The letter at that place as one of the Latin or of the language's own alphabet: its twin there, or what else the
// classifiers took it for. It stays as it is if it can be none.
char16_t as_latin_letter(LANGUAGES language, const PrintedText& print, std::size_t at);
char16_t as_own_letter(LANGUAGES language, const PrintedText& print, std::size_t at);

}  // namespace zelk
