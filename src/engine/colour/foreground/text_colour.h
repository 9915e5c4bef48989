// Measures the colours of the text and of what lies behind it.
#pragma once

#include "host/page/retain_colour.h"

namespace zelk {

class CImage;
class CPage;

// Colours the page's letters, zones and cells, or with RetainColour::none takes the colours of zones and cells away.
// They are read from `picture`, or from the preprocessed image when that is null. The letters of a word share one
// colour unless `per_letter`. Black text and white ground are often left without a colour.
void Foreground_text_color(CPage& page, const CImage* picture, RetainColour retain, bool per_letter);

}  // namespace zelk
