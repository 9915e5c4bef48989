#pragma once

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Reads "byť" where the others read "byt’".
void settle_carons(const WordPoset& slots);

}  // namespace zelk
