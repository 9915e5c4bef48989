// The backdrop of a page is all of it but the lettering, in a few flat colours. The palette parse traces it.
#pragma once

#include "host/page/page.h"

namespace zelk {

// `source` in the colours of `palette_version`, which is `preprocessed` reduced to a palette, and at its size.
CImage ConvertBG2Palette(const CImage& preprocessed, const CImage& source, const CImage& palette_version);

// Makes a backdrop of a 1-bit or 8-bit picture of the page, which must have the size of its bilevel image: wipes off
// the lettering, gives each rule one colour, and makes one of colours that differ only by noise. Index 255 of a palette
// stays where it is.
void flatten_backdrop(const CPage& page, CImage& image);

}  // namespace zelk
