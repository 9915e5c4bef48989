// Whether a ring is an O, a zero or an o, and a stroke an I, an l or a 1, the text and the print decide together.
#pragma once

#include <span>
#include <string_view>
#include <vector>

#include "host/image/image.h"
#include "host/language/languages.h"
#include "host/page/letter_container.h"
#include "reader/mending/look_alikes/doubts.h"

namespace zelk::reader {

// Reads each such character as what both witnesses make of it, where their odds are clear. `grey` is the page's picture
// of 8 bits, and `bilevel` that of 1 bit; either may be missing. With Kernel.LogLevel at 4 or more, the log has the
// evidence.
void judge_look_alikes(CLetterCont& letters, const LanguageSet& languages, const CImage* grey, const CImage* bilevel);

// The characters to judge, with what their text says of them; none if its witness is missing.
std::vector<Doubt> find_doubts(std::span<const LETTER> letters, std::u16string_view text);

}  // namespace zelk::reader
