#pragma once

#include <vector>

#include "host/page/page.h"

namespace zelk::reader {

// Where a PDF page has lines of which no letter was read, because layout took them for graphics. An area holds a
// paragraph. None on a page without a text layer, or with zones of the caller's.
std::vector<tagRECT> missed_text_areas(const CPage& page);

}  // namespace zelk::reader
