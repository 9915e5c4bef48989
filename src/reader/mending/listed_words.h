// Asks the dictionaries about a whole word.
#pragma once

#include <string_view>

#include "host/language/languages.h"

namespace zelk::reader {

// In any of the languages, and in any case.
bool is_listed(std::u16string_view word, const LanguageSet& languages);

}  // namespace zelk::reader
