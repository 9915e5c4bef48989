// The two steps of zone location that lend the page to the host's own searches.
#pragma once

#include "engine/run/parse_flags.h"
#include "host/page/page.h"
#include "host/services/errors.h"

namespace zelk {

// Finds out how the text was printed.
RECERR fast_zone_location_task(const tagIMAGE& bilevel, FILLINGMETHOD& method);

// Gives the page its ruled lines. A `mask` that is not empty limits the search to its set pixels, and may be freed.
// Where the settings ask for it the lines are also erased from `image_copy`.
RECERR detect_page_lines(CPage& page, CImage& mask, CImage& image_copy, ParseFlags flags);

// Thickens the ink, so that broken lines join: where the page is noisy, or everywhere when it has no noise map.
void dilate_for_line_detection(const CPage& page, CImage& image);

}  // namespace zelk
