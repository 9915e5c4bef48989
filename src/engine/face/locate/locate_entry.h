// Zone location: finds a page's layout and leaves the engine object with the page.
#pragma once

#include "engine/face/page_engine.h"

namespace zelk {

// Chooses the road that suits the kind of page.
RECERR locate_zones(CPage& page, ParseRequest request);

// The road for a scan: parses the bilevel image. The engine object stays with the page even when the parse fails.
RECERR locate_zones_worker(CPage& page, const ParseRequest& request);

// Whether the zones found on the bilevel image of a PDF page agree with its graphics and text well enough to stand.
bool pdf_auto_parse_ok(const CPage& page);

}  // namespace zelk
