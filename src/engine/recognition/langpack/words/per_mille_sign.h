#pragma once

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Reads "‰" for "%o". The last ring stands free of the others, and no number before it says that it belongs to them
// where a space parts the two.
void settle_per_mille_sign(const WordPoset& slots);

}  // namespace zelk
