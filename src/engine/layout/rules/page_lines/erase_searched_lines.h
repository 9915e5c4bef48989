// The ticks of a comb field stand on one of the page's lines and would be read as "l" or "1".
#pragma once

#include "host/page/page.h"

namespace zelk {

// Looks in `searched` for short upright strokes that stand free on a horizontal line, and clears them in `to_clean`.
void remove_searched_lines_from_image(CPage& page, const CImage& searched, CImage& to_clean);

}  // namespace zelk
