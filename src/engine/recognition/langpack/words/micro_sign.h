#pragma once

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Reads "µg" where the others read "pg", a millionth of the dose. The sign is so rare that it would never win.
void settle_micro_sign(const WordPoset& slots);

}  // namespace zelk
