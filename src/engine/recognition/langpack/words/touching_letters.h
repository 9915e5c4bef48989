#pragma once

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Reads "Harry" for "Hany", "11%" for "n%" and "10/12" for "10h2", where characters touch that look like one letter
// then.
void settle_touching_letters(const WordPoset& slots);

}  // namespace zelk
