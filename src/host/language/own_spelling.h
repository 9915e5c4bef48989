// What only the spelling of a language tells, once the alphabet of its words is known.
#pragma once

#include "host/language/mixed_scripts.h"

namespace zelk {

void settle_spelling(LANGUAGES language, const KnownWords& known, std::u16string& text);

}  // namespace zelk
