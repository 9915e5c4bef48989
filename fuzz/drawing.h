// Draws a small page after a fuzzer's input: print, rows of glyphs, rules, grids, panels, screens and specks.
#pragma once

#include "fuzz/input.h"
#include "host/image/image.h"

namespace zelk::fuzz {

// Bilevel. Takes all the rest of the input.
CImage draw_picture(ImageSize size, Input& input);

// Not empty. It begins within the size, and ends there too.
tagRECT draw_area(ImageSize size, Input& input);

}  // namespace zelk::fuzz
