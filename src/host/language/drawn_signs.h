// Signs that PCC alone knows. To the other classifiers they are poor figures and letters: "√3" would be read as "43",
// "♠ A K J 2" as "4 A K J 2" and "n → 0" as "n - 0".
#pragma once

#include "host/language/is_one_of.h"

namespace zelk {

constexpr bool is_drawn_sign(char16_t character) { return is_one_of(character, u"√∞←→↑↓♠♥♦♣✓★☆"); }

}  // namespace zelk
