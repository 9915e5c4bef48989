// Words in colours that are nearly as light as the paper, such as yellow headings.
#pragma once

#include "host/image/image.h"
#include "host/language/languages.h"

namespace zelk {

// Darkens such words, but not what the same colours lie under or draw. `grey` has a light ground, so on a dark page,
// once that is inverted, this finds deep blue words. `colours` is the page's colourfulness (dirt/stamps.h). Without
// trained data, no word is found.
void darken_light_coloured_words(CImage& grey, const CImage& colours, const LanguageSet& languages);

}  // namespace zelk
