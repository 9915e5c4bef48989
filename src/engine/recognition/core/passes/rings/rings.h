#pragma once

#include <string_view>

#include "engine/recognition/core/core_page.h"

namespace zelk {

// Tells a zero from a capital O in the words finally chosen. The two have one shape, and in typewriter faces one width,
// so all that speaks for either is weighed: what stands beside the ring, how wide the other letters and figures of the
// word are, the rings of the page's clear words and numbers, the classifiers, the dictionary, and how well the letters
// would follow each other.
void judge_rings(const CorePage& page);

// Whether the letters may be what a zero is followed by, as in "0V", "0cm" and "0Hz". Those of "One" and "org" are not.
bool may_be_unit(std::u16string_view letters);

}  // namespace zelk
