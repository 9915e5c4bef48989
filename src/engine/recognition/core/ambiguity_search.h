// Offers the strings that are easily taken for what was read, as "m" for "rn".
#pragma once

#include <optional>

#include "host/language/languages.h"

namespace zelk {

// Nothing means all languages.
void ambig_set_lang(std::optional<LANGUAGES> language);
void ambig_clear();

}  // namespace zelk
