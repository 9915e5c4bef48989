#pragma once

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Reads "byť", not "byt’", and "L'Aquila", not "LAquila".
void settle_apostrophes(const WordPoset& slots);

}  // namespace zelk
