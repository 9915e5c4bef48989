// Bilevel images that the engine asks for after the page was prepared. Nothing is turned, straightened or wiped.
#pragma once

#include "host/image/image.h"
#include "host/language/languages.h"

namespace zelk {

// The ink of a picture of any depth, at its size and resolution. Light text on a dark panel becomes ink too.
// So do very pale words, if the classifier knows their letters in one of the languages.
CImage ImgConvert2BW_1(const CImage& picture, const LanguageSet& languages = {LANGUAGES::english});

// A bilevel image at two or three times its resolution, with the steps in its edges rounded off. Empty when it would
// be too large for an image.
CImage ImgDoubling(const CImage& bilevel);
CImage ImgTripling(const CImage& bilevel);

}  // namespace zelk
