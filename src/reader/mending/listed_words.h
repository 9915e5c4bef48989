// Asks the dictionaries about a whole word.
#pragma once

#include <string_view>

#include "host/language/languages.h"
#include "host/language/lexicon.h"

namespace zelk::reader {

// How the language's dictionary lets the word be written, in whatever case it is given; none if it lacks the word.
EntryFlags spellings_of(std::u16string_view word, LANGUAGES language);

// In any of the languages, and in any case.
bool is_listed(std::u16string_view word, const LanguageSet& languages);

}  // namespace zelk::reader
