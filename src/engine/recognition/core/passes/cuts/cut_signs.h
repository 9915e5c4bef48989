// A fraction's figures may touch its slash, or its 4 the comma behind it. Then the chopper cannot tell where the sign
// ends, and the words are made of its pieces.
#pragma once

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Reads "¾" for "3/4", "¾4" and "3¼" where the classifiers see one sign in the pieces, and "%" likewise.
void restore_cut_signs(const CorePage& page);

}  // namespace zelk
