// Looks for headings too large for the decomposition to take for text.
#pragma once

#include <vector>

#include "host/page/page.h"

namespace zelk {

// Answers none: the candidates are only drawn, and only looked for, when "title_displayrect" is set.
std::vector<tagRECT> detect_title_areas(CPage& page);

// Adds a text zone for each title that no zone of the page has a claim on.
void check_title_rects_against_zones(CPage& page, PageDescriptor descriptor, const std::vector<tagRECT>& titles);

}  // namespace zelk
