#pragma once

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Reads the µ of "5µg", the Ω of "5Ω" and the dot of "N·m" where they are seen. They are so rare that they would seldom
// win, and "5pg" and "50" look right.
void settle_rare_signs(const WordPoset& slots);

}  // namespace zelk
