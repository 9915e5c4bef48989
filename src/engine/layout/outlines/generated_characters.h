// Tells a rendered page, whose glyphs repeat pixel for pixel, from a scanned one, on which no two are alike.
#pragma once

namespace zelk {

class CImage;

// Whether more than half of the characters of the bilevel image are exact copies of another.
bool page_has_generated_chars(CImage& image);

}  // namespace zelk
