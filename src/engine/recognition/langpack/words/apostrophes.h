#pragma once

#include "engine/recognition/langpack/language_pack.h"

namespace zelk {

// Reads "byť", not "byt’", and leaves the form of an apostrophe to the classifiers.
void settle_apostrophes(const WordPoset& slots);

}  // namespace zelk
