// An I, an l and a 1 are much the same stroke, and in sans serif type the first two are hardly to be told apart. This
// is the one place that weighs all that speaks for each of them.
#pragma once

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

// Goes by what recognition and its clearest classifier saw, by the heights, widths and edges of the page's own strokes,
// by the neighbours, the dictionaries and the page's numbers. An i without a dot is such a stroke, too, as "Inc" was
// read as "inc". `grey` is the page's picture of 8 bits, and `bilevel` that of 1 bit.
void settle_strokes(CLetterCont& letters, const LanguageSet& languages, const CImage* grey = nullptr,
                    const CImage* bilevel = nullptr);

}  // namespace zelk::reader
