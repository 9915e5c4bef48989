// Number punctuation by language, and the engine's numbering of countries. For callers of the library.
#pragma once

#include "engine/model/characters/ravlin.h"

namespace zelk {

Ravlin _xdecimal(RavlinLanguage language);
Ravlin _xthousand(RavlinLanguage language);

// Between the engine's country numbers, 1 to 22, and MS-DOS country codes. Any other country gives the code 1, any
// other code the country 0.
int country_to_msdos(int country);
int country_from_msdos(int msdos_code);

}  // namespace zelk
