// The words that are picked by hand.
#pragma once

#include <string_view>

#include "host/language/languages.h"

namespace zelk::training {

// The short words, and what else the language's list lacks, with spaces between. One that ends in an apostrophe is
// elided.
std::u16string_view own_words(LANGUAGES language);

}  // namespace zelk::training
