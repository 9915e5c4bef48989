// Repairs the Latin words and numbers that an Asian reader has turned into look-alike characters of its own script.
// For callers that bring such a reading: the engine has no Asian reader.
#pragma once

#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// `letters` is the Asian reading of the page, whose Latin reading the page holds; without one nothing is done. On
// success the Latin areas have been read anew in `letters`, and have left the page's Latin reading. A failure changes
// neither.
RECERR get_latin_areas(CPage& page, CLetterCont& letters);

}  // namespace zelk
