// Text in any colours on any ground, made black on white for the reader.
#pragma once

#include <span>

#include "host/image/image.h"
#include "pdf/glyph.h"

namespace zelk::pdf {

// A grey copy of `picture` in which the ground under such text is white, as far as it reaches. Empty when all text is
// dark on light ground. `lettering` says how far each pixel is covered by letters, from 0 to 255.
CImage without_dark_ground(const CImage& picture, const CImage& lettering, std::span<const Glyph> glyphs,
                           std::span<const tagRECT> images);

}  // namespace zelk::pdf
