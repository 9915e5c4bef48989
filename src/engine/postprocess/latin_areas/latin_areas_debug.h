// Dumps of what goes into the merge of an Asian and a Latin reading, and of what comes out. They are written only when
// the tunable `_LatinAsianMergeLCS` is set, and named by it, the page's file and a suffix.
#pragma once

#include <string_view>

#include "host/page/page.h"

namespace zelk::latin_areas {

void dump_letters(const CPage& page, std::string_view suffix, const CLetterCont& letters);
void dump_recognition_image(const CPage& page);

}  // namespace zelk::latin_areas
