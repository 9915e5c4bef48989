// A word in a typewriter face amid proportional text has wide gaps round its narrow signs. The engine decides the pitch
// for a whole region, and so takes them for spaces: "f oo . so".
#pragma once

#include <cstddef>
#include <span>

#include "host/page/letter.h"

namespace zelk::reader {

// Whether the letter at `index` is a space across which the letters of its line keep one pitch.
bool is_space_inside_typewriter_word(std::span<const LETTER> letters, std::size_t index);

}  // namespace zelk::reader
