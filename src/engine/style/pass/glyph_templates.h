// Finds the letters of a page whose glyphs are the same to within a pixel. Such letters are of one font, and one of
// them can be measured for all.
#pragma once

#include <span>

#include "engine/style/letters/character_stream.h"

namespace zelk::style {

// Gives each character record without a template the number of one. A glyph that is very large, or touches the right
// or the bottom edge of the image, gets none.
void setTemplIdx2CPS(const CImage& image, std::span<CPS> stream);
// Forgets the page's templates, but keeps their memory for the next page.
void end_templ_pass();
void shutdown_templ_heap();

}  // namespace zelk::style
