// Looks for headings too large for the decomposition to take for text.
#pragma once

#include <vector>

#include "host/page/page.h"

namespace zelk {

std::vector<tagRECT> detect_title_areas(CPage& page);
void check_title_rects_against_zones(CPage& page, PageDescriptor descriptor, const std::vector<tagRECT>& titles);

}  // namespace zelk
