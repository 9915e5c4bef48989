// A word in a typewriter face amid proportional text has wide gaps round its narrow signs. The engine decides the pitch
// for a whole region, and so takes them for spaces: "f oo . so".
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "host/page/letter.h"

namespace zelk::reader {

// In pixels, of the typewriter faces in which several words of the page are surely set.
std::vector<double> typewriter_pitches(std::span<const LETTER> letters);

// Whether the letter at `index` is a space across which the letters of its line keep one pitch. Given the pitches to
// expect, a few letters tell.
bool is_space_inside_typewriter_word(std::span<const LETTER> letters, std::size_t index,
                                     std::span<const double> known_pitches = {});

}  // namespace zelk::reader
